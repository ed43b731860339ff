import { createLocalClient } from '#contracts/local-client';
import type { ChatGPTAuth } from '../chatgpt/index.ts';
import type { LocalDatabase } from './database/index.ts';
import type { LocalFiles } from './files.ts';
import type { RenderPdf } from './pdf-images.ts';
import { rpcResult, runRpc } from './procedures.ts';
import type { RequestContext } from './request-context.ts';

/** What the services stand on. The host hands it over once, at its start. */
export interface Runtime {
  database: LocalDatabase;
  files: LocalFiles;
  /** Counts the work that an update's restart waits for; `begin` answers the function that ends it. */
  work: { begin(): () => void };
  chatGPT(): ChatGPTAuth;
  activeAccountId(): string | undefined;
  /** Binds the active ChatGPT account and its model to the context, or throws what the student must do. */
  prepareAIContext(context: RequestContext): Promise<unknown>;
  renderPdf: RenderPdf;
}

let configured: Runtime | undefined;

export function configureRuntime(parts: Runtime): void {
  configured = parts;
}

export function runtime(): Runtime {
  if (!configured) throw new Error('The local backend has not started');
  return configured;
}

/** The page's client, but with every table, action and procedure open to it. */
export function getServerSupabase() {
  const { database, files } = runtime();
  return createLocalClient(
    (query) => database.execute(query, true),
    (request) => files.execute(request),
    () => database.userId,
    (name: string, input: unknown) => rpcResult(() => runRpc(database, name, input)),
  );
}
