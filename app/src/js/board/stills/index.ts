/** Everything that makes pictures for shots, or changes them. */
import './angles/index.ts';
import './rebuild/index.ts';
import './single/index.ts';
import './versions/index.ts';
