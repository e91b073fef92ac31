// The proxy that the user's environment names for the requests of this process.

/** The first variable with a web address counts; others, such as a SOCKS address, are passed over. */
const VARIABLES = ['HTTPS_PROXY', 'https_proxy', 'HTTP_PROXY', 'http_proxy', 'ALL_PROXY', 'all_proxy']

export function proxyAddress(environment: NodeJS.ProcessEnv = process.env): string | undefined {
  return VARIABLES.map(name => environment[name]).find(value => value !== undefined && /^https?:\/\//.test(value))
}

/** Sends all later requests of this process through the proxy, when there is one. */
export async function installProxy(): Promise<void> {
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
