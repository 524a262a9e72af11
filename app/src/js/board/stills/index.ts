/** Everything that makes pictures for shots, or changes them. */
import './single/index.ts';
