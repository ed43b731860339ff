import type { MivexBridge, MivexLocalBridge } from '#contracts/bridge';

// Typed here alone, so that the compiler lets no screen past this folder.
const host = () => window as unknown as { mivex: MivexBridge; mivexLocal: MivexLocalBridge };

/** The host's two objects, for the files of this folder alone. */
export const mivex = () => host().mivex;
export const mivexLocal = () => host().mivexLocal;
