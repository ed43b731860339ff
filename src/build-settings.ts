// Every outside address of this build. Those under .example reach nobody.

/** The home university's LMS. */
export const DRELO_ORIGIN = 'https://lms.tarvel.example';
/** Where an LMS may send its downloads: to this host, or anywhere under these domains. */
export const DRELO_STORAGE_HOST = 'files.tarvel.example';
export const DRELO_DOWNLOAD_DOMAINS = [
  'tarvel.example',
  'instructure.com',
  'canvas-user-content.com',
  'inscloudgate.net',
  'amazonaws.com',
  'cloudfront.net',
];
export const CATALOG_ORIGIN = 'https://courses.tarvel.example';
export const FEEDBACK_ADDRESS = 'feedback@mivex.example';

/** ChatGPT's identity service and model API. */
export const ISSUER = 'https://auth.openai.com';
export const RESOURCE = 'https://api.openai.com/v1';
export const KEY_SET_CACHE_MS = 10 * 60_000;
export const CLOCK_TOLERANCE_SECONDS = 60;

export const LOCALE_COOKIE = 'MIVEX_LOCALE';
