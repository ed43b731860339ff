// PDFs for tests and measurements, made on the spot. Nothing here needs Node, so tests in the page can use them too.
export * from './lectures.ts';
export * from './unusual.ts';
