// The proxy for the requests of this process: the one that the user's environment names, else that of the system's settings.

import { BlockList, isIP } from 'node:net'

/** The first variable with a web address counts; others, such as a SOCKS address, are passed over. */
export const PROXY_VARIABLES = ['HTTPS_PROXY', 'https_proxy', 'HTTP_PROXY', 'http_proxy', 'ALL_PROXY', 'all_proxy']

let installed: Promise<void> = Promise.resolve()

export function proxyAddress(environment: NodeJS.ProcessEnv = process.env): string | undefined {
  return PROXY_VARIABLES.map(name => environment[name]).find(value => value !== undefined && /^https?:\/\//.test(value))
}

/** Nothing for what is asked directly: this machine, and the hosts that "NO_PROXY" names. */
export function proxyFor(url: string | URL, environment: NodeJS.ProcessEnv = process.env): string | undefined {
  const address = proxyAddress(environment)
  return address && !goesDirect(new URL(url), environment.NO_PROXY ?? environment.no_proxy ?? '') ? address : undefined
}

/** Sends all later requests of this process through the proxy, when there is one. The system may take seconds to tell. */
export function installProxy(readSystemProxy: () => Promise<string | undefined>): Promise<void> {
  installed = findAndInstall(readSystemProxy).catch(error => console.warn('[proxy] cannot be used, requests go direct:', error))
  return installed
}

/** Requests to the outside wait for this. */
export function proxyInstalled(): Promise<void> {
  return installed
}

async function findAndInstall(readSystemProxy: () => Promise<string | undefined>): Promise<void> {
  if (!proxyAddress()) {
    const systemProxy = await readSystemProxy()
    // The tools that this program starts look for it there.
    if (systemProxy) process.env.HTTPS_PROXY = `http://${systemProxy}`
  }
  const address = proxyAddress()
  if (!address) return
  const { Agent, Pool, ProxyAgent, setGlobalDispatcher } = await import('undici')
  const factory = (origin: string | URL, options: object) => (proxyFor(origin) ? new ProxyAgent(address) : new Pool(origin, options))
  setGlobalDispatcher(new Agent({ factory }))
  console.info('[proxy] requests go through', address.replace(/\/\/[^/]*@/, '//***@'))
}

/** `exceptions` names hosts, with all below them: "firm.example, .local, 10.0.0.0/8, *.test:8080"; "*" is everything. */
function goesDirect({ hostname, port, protocol }: URL, exceptions: string): boolean {
  const host = hostname.replace(/^\[|\]$/g, '').toLowerCase()
  const usedPort = port || (protocol === 'https:' ? '443' : '80')
  if (host === 'localhost' || host.endsWith('.localhost') || isInRange(host, '127.0.0.0/8') || host === '::1') return true
  return exceptions
    .toLowerCase()
    .split(/[\s,]+/)
    .some(exception => {
      if (exception === '*' || exception === host || isInRange(host, exception)) return true
      const [, name = '', onlyPort] = /^(?:\*?\.)?([^:]+)(?::(\d+))?$/.exec(exception) ?? []
      return name !== '' && (host === name || host.endsWith(`.${name}`)) && (onlyPort === undefined || onlyPort === usedPort)
    })
}

function isInRange(host: string, range: string): boolean {
  const [, network = '', prefix] = /^([\da-f.:]+)\/(\d+)$/.exec(range) ?? []
  const families = [isIP(host), isIP(network)]
  if (!families[0] || families[0] !== families[1]) return false
  const type = families[0] === 6 ? 'ipv6' : 'ipv4'
  const addresses = new BlockList()
  addresses.addSubnet(network, Math.min(Number(prefix), type === 'ipv6' ? 128 : 32), type)
  return addresses.check(host, type)
}
