import './common/window.ts';
import './common/filmNews.ts';
import './common/tooltip.ts';
import './common/updatePill.ts';
import { catchFailures } from './create/navigation.ts';
import './create/player.ts';
import './create/sheets/shotSheet.ts';
import { boot } from './create/start.ts';
import './create/texts/switching.ts';
import './create/wall/generating.ts';
import './create/wall/index.ts';
import './create/wall/selecting.ts';
import './whatsNew/index.ts';

catchFailures();
void boot();
