/** The steady origin of the pages: storage, pictures and modules behave as on any web page. */
export const ORIGIN = 'http://zemro.localhost';
export const HOST = 'zemro.localhost';
