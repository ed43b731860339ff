import { lookup as systemLookup } from 'node:dns';
import { BlockList, isIPv6, type LookupFunction } from 'node:net';
import { Failure } from '#contracts/failures';

export interface TransportInit extends RequestInit {
  /** Connects only to addresses of the public internet, whatever the host's name resolves to. */
  publicOnly?: boolean;
}

/** Callers bring their own time limit, and decide where a redirect may take a token. */
export type Transport = (input: string | URL | Request, init?: TransportInit) => Promise<Response>;

/** In a network without IPv4, an IPv4 address stands behind each of these. */
const TRANSLATED = '64:ff9b::';

const publicIPv6 = new BlockList();
publicIPv6.addSubnet('2000::', 3, 'ipv6');
publicIPv6.addSubnet(TRANSLATED, 96, 'ipv6');

const notPublic = new BlockList();
for (const [network, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.168.0.0', 16],
  // Not 198.18.0.0/15: some proxies answer every name with an address of theirs in it.
  ['224.0.0.0', 3],
] as const) {
  notPublic.addSubnet(network, prefix, 'ipv4');
  notPublic.addSubnet(TRANSLATED + network, 96 + prefix, 'ipv6');
}
// They carry an IPv4 address too, of any kind.
notPublic.addSubnet('2001::', 32, 'ipv6');
notPublic.addSubnet('2002::', 16, 'ipv6');

export const isPublicAddress = (address: string): boolean =>
  isIPv6(address)
    ? publicIPv6.check(address, 'ipv6') && !notPublic.check(address, 'ipv6')
    : !notPublic.check(address, 'ipv4');

/** Whoever connects gets the very addresses that were checked: a name can't change its answer in between. */
const publicLookup =
  (lookup: typeof systemLookup): LookupFunction =>
  (host, options, callback) =>
    lookup(host, { ...options, all: true }, (error, found) => {
      const addresses = error ? [] : found.filter(({ address }) => isPublicAddress(address));
      const [first] = addresses;
      if (!first) return callback(error ?? new Failure('addressNotPublic', { detail: host }), '', 0);
      if (options.all) callback(null, addresses);
      else callback(null, first.address, first.family);
    });

/** The host's way out. */
export function openTransport({ lookup = systemLookup } = {}): Transport {
  // A model may think in silence for longer than the five minutes that `fetch` waits by itself.
  const patient = { headersTimeout: 0, bodyTimeout: 0 };
  let agents: Promise<{ any: unknown; public: unknown }> | undefined;
  return async (input, { publicOnly, ...init } = {}) => {
    agents ??= import('undici').then(({ Agent }) => ({
      any: new Agent({ ...patient, connect: { lookup } }),
      public: new Agent({ ...patient, connect: { lookup: publicLookup(lookup) } }),
    }));
    const { any, public: onlyPublic } = await agents;
    return fetch(input, {
      ...init,
      redirect: 'manual',
      dispatcher: (publicOnly ? onlyPublic : any) as never,
    });
  };
}

export const transport = openTransport();
