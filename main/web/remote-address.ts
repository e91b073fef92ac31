// Which hosts the program may fetch from when a page, a document or the assistant names the address: public ones only.

import { lookup } from 'node:dns/promises'
import { BlockList, isIP } from 'node:net'

export interface HostAddress {
  address: string
  family: number
}

export type Resolve = (host: string) => Promise<readonly HostAddress[]>

const BLOCKED_HOST_SUFFIXES = ['.localhost', '.local', '.internal']

/** Address, length of the prefix, and what lies there. */
const BLOCKED_RANGES: readonly [string, number, string][] = [
  ['0.0.0.0', 8, 'this network'],
  ['10.0.0.0', 8, 'private'],
  ['100.64.0.0', 10, 'shared by the customers of a provider'],
  ['127.0.0.0', 8, 'this machine'],
  ['169.254.0.0', 16, 'this link'],
  ['172.16.0.0', 12, 'private'],
  ['192.0.0.0', 24, 'protocol assignments'],
  ['192.0.2.0', 24, 'examples'],
  ['192.88.99.0', 24, 'old relays'],
  ['192.168.0.0', 16, 'private'],
  ['198.18.0.0', 15, 'benchmarks'],
  ['198.51.100.0', 24, 'examples'],
  ['203.0.113.0', 24, 'examples'],
  ['224.0.0.0', 4, 'multicast'],
  ['240.0.0.0', 4, 'reserved, broadcast'],
  ['::', 96, 'unspecified, this machine, and old forms of IPv4 addresses'],
  ['64:ff9b::', 96, 'translated IPv4 addresses'],
  ['64:ff9b:1::', 48, 'translated IPv4 addresses of a local network'],
  ['100::', 64, 'thrown away'],
  ['2001::', 23, 'protocol assignments, tunnels to IPv4 addresses'],
  ['2001:db8::', 32, 'examples'],
  ['2002::', 16, 'tunnels to IPv4 addresses'],
  ['3fff::', 20, 'examples'],
  ['fc00::', 7, 'private'],
  ['fe80::', 10, 'this link'],
  ['fec0::', 10, 'private in old networks'],
  ['ff00::', 8, 'multicast'],
]

const blockedAddresses = new BlockList()
for (const [address, prefix] of BLOCKED_RANGES) blockedAddresses.addSubnet(address, prefix, address.includes(':') ? 'ipv6' : 'ipv4')

/** True also for what is no address at all. An IPv4 address in the form of an IPv6 one is judged as what it is. */
function isBlockedAddress(address: string): boolean {
  const family = isIP(address)
  return family === 0 || blockedAddresses.check(address, family === 6 ? 'ipv6' : 'ipv4')
}

/** All addresses of the host; nothing when the scheme is not of the web, or when a single one of them is not public. */
export async function publicAddressesOf(url: unknown, resolve: Resolve = resolveAll): Promise<readonly HostAddress[] | undefined> {
  if (typeof url !== 'string' || !URL.canParse(url)) return undefined
  const { protocol, hostname } = new URL(url)
  if (protocol !== 'http:' && protocol !== 'https:') return undefined
  const host = hostname.replace(/^\[|\]$/g, '').toLowerCase()
  const family = isIP(host)
  if (family !== 0) return isBlockedAddress(host) ? undefined : [{ address: host, family }]
  if (host === '' || host === 'localhost' || BLOCKED_HOST_SUFFIXES.some(suffix => host.endsWith(suffix))) return undefined
  const addresses = await resolve(host).catch(() => [])
  return addresses.length > 0 && !addresses.some(({ address }) => isBlockedAddress(address)) ? addresses : undefined
}

function resolveAll(host: string): Promise<readonly HostAddress[]> {
  return lookup(host, { all: true })
}
