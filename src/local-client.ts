import * as z from 'zod/mini';
import { fromPlain } from './failures.ts';
import { bytesSchema, listOf, textOf } from './fields.ts';
import { type ExecuteQuery, type LocalResult, Query } from './local-query.ts';
import type { TableName } from './tables.ts';

const pathSchema = textOf(0, 400);

export const fileRequestSchema = z.strictObject({
  bucket: z.enum(['documents', 'slides']),
  action: z.enum(['upload', 'download', 'remove', 'list']),
  path: z.optional(pathSchema),
  paths: z.optional(listOf(pathSchema, 1000)),
  bytes: z.optional(bytesSchema),
  upsert: z.optional(z.boolean()),
});

export type LocalFileRequest = z.infer<typeof fileRequestSchema>;
export type Bucket = LocalFileRequest['bucket'];
type ExecuteFileRequest = (request: LocalFileRequest) => LocalResult | Promise<LocalResult>;

type Content = Blob | ArrayBuffer | Uint8Array;

async function bytesOf(content: Content): Promise<Uint8Array> {
  if (content instanceof Uint8Array) return content;
  return new Uint8Array(content instanceof Blob ? await content.arrayBuffer() : content);
}

function openBucket(bucket: Bucket, files: ExecuteFileRequest) {
  const send = async <Data>(request: Omit<LocalFileRequest, 'bucket'>) =>
    (await files({ bucket, ...request })) as LocalResult<Data>;
  return {
    async upload(path: string, content: Content, { upsert }: { upsert?: boolean } = {}) {
      return send<{ path: string }>({ action: 'upload', path, upsert, bytes: await bytesOf(content) });
    },
    download: (path: string) => send<Uint8Array<ArrayBuffer>>({ action: 'download', path }),
    remove: (paths: string[]) => send<[]>({ action: 'remove', paths }),
    list: (path: string) => send<{ name: string }[]>({ action: 'list', path }),
  };
}

/** Tables, files, procedures and the profile behind one object: the same for the page and the host's services. */
export function createLocalClient<CallProcedure>(
  execute: ExecuteQuery,
  files: ExecuteFileRequest,
  userId: () => string,
  rpc: CallProcedure,
) {
  return {
    from: <Table extends TableName>(table: Table) => new Query(table, execute),
    rpc,
    auth: {
      async getUser() {
        const user = { id: userId(), email: null, user_metadata: { full_name: 'Local profile' } };
        return { data: { user }, error: null };
      },
    },
    storage: { from: (bucket: Bucket) => openBucket(bucket, files) },
  };
}

/** The data of an answer; its failure is thrown, with its message and code. */
export async function dataOf<Data>(answer: PromiseLike<LocalResult<Data>>): Promise<Data> {
  const { data, error } = await answer;
  if (error) throw fromPlain(error);
  return data;
}
