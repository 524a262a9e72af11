/** The steady origin of the pages: storage, pictures and modules behave as on any web page. */
export const HOST = 'zemro.localhost';
export const ORIGIN = `http://${HOST}`;

/** How pages spell `zemro://`, whose media a browser would not let them read. */
export const spelledForPages = (address: string): string => address.replace(/^zemro:\/\//i, `${ORIGIN}/`);
