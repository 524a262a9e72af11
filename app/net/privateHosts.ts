import { BlockList, isIP, type LookupFunction } from 'node:net';
import type { Services } from '../core/services.ts';

/** Addresses of this machine and its own network, which no answer from outside may send the studio to. */
const PRIVATE = new BlockList();
for (const [net, prefix] of [['0.0.0.0', 8], ['10.0.0.0', 8], ['127.0.0.0', 8], ['169.254.0.0', 16], ['172.16.0.0', 12], ['192.168.0.0', 16]] as const) {
  PRIVATE.addSubnet(net, prefix, 'ipv4');
}
for (const [net, prefix] of [['::', 127], ['fc00::', 7], ['fe80::', 10]] as const) PRIVATE.addSubnet(net, prefix, 'ipv6');

const isPrivate = (address: string): boolean => PRIVATE.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4');

/** Not worth another try, unlike a host that can't be reached. */
const PRIVATE_HOST = 'PRIVATE_HOST';
const refusal = (host: string): Error =>
  Object.assign(new Error(`Refusing download from an internal/private host: ${host}`), { code: PRIVATE_HOST });
export const isPrivateHost = (error: unknown): boolean => (error as { code?: unknown }).code === PRIVATE_HOST;

/** A host given as an address is never looked up. */
export function refusePrivateAddress({ hostname }: URL): void {
  const host = hostname.replace(/^\[|\]$/g, '');
  if (isIP(host) && isPrivate(host)) throw refusal(host);
}

/** Judges the very address that is connected to: a harmless name may lead anywhere. */
export const publicOnly =
  (lookup: LookupFunction): LookupFunction =>
  (host, options, done) =>
    lookup(host, options, (error, found, family) => {
      const addresses = typeof found === 'string' ? [found] : (found ?? []).map(({ address }) => address);
      if (!error && addresses.some(isPrivate)) done(refusal(host), found, family);
      else done(error, found, family);
    });

/** Whether an address lies below another one. */
export function isBelow(address: string, { origin, pathname }: URL): boolean {
  const above = new URL(address);
  return above.origin === origin && pathname.startsWith(above.pathname);
}

/** Services are known by their addresses, also when a local one stands in for them. */
export const isBelowService = (services: Services, url: URL): boolean => Object.values(services).some((service) => isBelow(service, url));
