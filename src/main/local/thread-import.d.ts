/** A file that is bundled for a worker thread and imported as its address; vite.config.ts does it. */
declare module '*?thread' {
  const script: URL;
  export default script;
}
