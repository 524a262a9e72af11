import './oneShot.ts';
import './storyBible.ts';
import './wholeFilm.ts';
