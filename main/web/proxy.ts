// The proxy for the requests of this process: the one that the user's environment names, else that of the system's settings.

/** The first variable with a web address counts; others, such as a SOCKS address, are passed over. */
export const PROXY_VARIABLES = ['HTTPS_PROXY', 'https_proxy', 'HTTP_PROXY', 'http_proxy', 'ALL_PROXY', 'all_proxy']

export function proxyAddress(environment: NodeJS.ProcessEnv = process.env): string | undefined {
  return PROXY_VARIABLES.map(name => environment[name]).find(value => value !== undefined && /^https?:\/\//.test(value))
}

/** Sends all later requests of this process through the proxy, when there is one. */
export async function installProxy(readSystemProxy: () => Promise<string | undefined>): Promise<void> {
  if (!proxyAddress()) {
    const systemProxy = await readSystemProxy()
    // The tools that this program starts look for it there.
    if (systemProxy) process.env.HTTPS_PROXY = `http://${systemProxy}`
  }
  const address = proxyAddress()
  if (!address) return
  try {
    const { ProxyAgent, setGlobalDispatcher } = await import('undici')
    setGlobalDispatcher(new ProxyAgent(address))
    console.info('[proxy] requests go through', address.replace(/\/\/[^/]*@/, '//***@'))
  } catch (error) {
    console.warn('[proxy] cannot be used, requests go direct:', error)
  }
}
