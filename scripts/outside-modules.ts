/**
 * What stays outside the bundles: it has native parts, or is seldom needed. A package brings these modules along, so
 * name here whatever the built program loads from node_modules.
 */
export const outsideModules = {
  host: ['better-sqlite3', 'ws', 'undici'],
  threads: ['@cantoo/pdf-lib', '@embedpdf/pdfium', 'better-sqlite3'],
  /** Asked for by name while the program runs, which no bundler sees. */
  atNeed: ['@napi-rs/keyring', 'bufferutil', '@embedpdf/fonts-kr'],
};
