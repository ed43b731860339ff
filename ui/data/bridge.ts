import type { MivexBridge, MivexLocalBridge } from '#contracts/bridge';

declare global {
  interface Window {
    readonly mivex: MivexBridge;
    readonly mivexLocal: MivexLocalBridge;
  }
}

/** The host's two objects, for the files of this folder alone. */
export const mivex = () => window.mivex;
export const mivexLocal = () => window.mivexLocal;
