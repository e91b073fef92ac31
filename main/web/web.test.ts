import { createServer, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { getGlobalDispatcher, setGlobalDispatcher } from 'undici'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { answerWithoutEnd, startFakeServer, type FakeServer, type HeardRequest } from '../../test/fakes/http-server'
import { fetchFromHost, readJson, readText, timeLimit } from '.'
import { fetchWithSsrfGuard, sendToAddresses, type Send } from './guarded-fetch'
import { PROXY_VARIABLES, installProxy, proxyFor } from './proxy'
import { publicAddressesOf, type HostAddress } from './remote-address'
import { fetchRemoteImage } from './remote-image'

const PUBLIC: HostAddress = { address: '93.184.215.14', family: 4 }
const LOCAL: HostAddress = { address: '127.0.0.1', family: 4 }

let server: Server
beforeAll(async () => {
  server = createServer((request, response) => response.end(`host ${request.headers.host}`))
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
})
afterAll(() => {
  server.close()
  vi.unstubAllEnvs()
})

test('only public hosts of the web are safe', async () => {
  const resolvesTo =
    (...addresses: HostAddress[]) =>
    async () =>
      addresses
  const neverAsked = async () => {
    throw new Error('asked for a name')
  }
  for (const [url, resolve, isSafe] of [
    ['https://pictures.example/a.png', resolvesTo(PUBLIC), true],
    ['https://pictures.example/a.png', resolvesTo(PUBLIC, LOCAL), false],
    ['https://pictures.example/a.png', resolvesTo(), false],
    ['https://pictures.example/a.png', neverAsked, false],
    ['http://93.184.215.14/', neverAsked, true],
    ['http://127.0.0.1/', neverAsked, false],
    ['http://2130706433/', neverAsked, false],
    ['http://[::1]/', neverAsked, false],
    ['http://[::ffff:127.0.0.1]/', neverAsked, false],
    ['http://[2606:2800::1]/', neverAsked, true],
    ['http://0.0.0.0/', neverAsked, false],
    ['http://10.1.2.3/', neverAsked, false],
    ['http://192.0.2.7/', neverAsked, false],
    ['http://203.0.113.7/', neverAsked, false],
    ['http://[2001:db8::1]/', neverAsked, false],
    ['http://[2002:7f00:1::]/', neverAsked, false],
    ['http://localhost:8080/', resolvesTo(PUBLIC), false],
    ['http://printer.LOCAL/', resolvesTo(PUBLIC), false],
    ['ftp://pictures.example/a.png', resolvesTo(PUBLIC), false],
    ['/a.png', resolvesTo(PUBLIC), false],
    [7, resolvesTo(PUBLIC), false],
  ] as const)
    expect((await publicAddressesOf(url, resolve)) !== undefined, String(url)).toBe(isSafe)
})

test('a redirect into the local network is not followed', async () => {
  const asked: string[] = []
  const send: Send = async url => {
    asked.push(url)
    return new Response(null, { status: 302, headers: { location: 'http://192.168.1.1/admin' } })
  }
  expect(await fetchWithSsrfGuard('https://pictures.example/', { resolve: async () => [PUBLIC], send })).toBeUndefined()
  expect(asked).toEqual(['https://pictures.example/'])
})

test('five redirects are followed, a sixth is not', async () => {
  const afterRedirects = (count: number): Send => {
    let left = count
    return async () => (left-- > 0 ? new Response(null, { status: 301, headers: { location: '/next' } }) : new Response('picture'))
  }
  const options = { resolve: async () => [PUBLIC] }
  expect(await (await fetchWithSsrfGuard('https://a.example/', { ...options, send: afterRedirects(5) }))?.text()).toBe('picture')
  expect(await fetchWithSsrfGuard('https://a.example/', { ...options, send: afterRedirects(6) })).toBeUndefined()
})

test('the connection goes to the address that was checked, not to what the name means next', async () => {
  for (const name of Object.keys(process.env).filter(name => /_proxy$/i.test(name))) vi.stubEnv(name, undefined)
  const { port } = server.address() as AddressInfo
  const response = await sendToAddresses(`http://pictures.example:${port}/`, [LOCAL], {})
  expect(await response.text()).toBe(`host pictures.example:${port}`)
})

test('the cloud is told that its pictures are wanted for its own site, and nobody else', async () => {
  for (const [url, referer] of [
    ['https://cdn.ostrivan.example/a.png', 'https://www.ostrivan.example/'],
    ['https://ostrivan.example/a.png', 'https://www.ostrivan.example/'],
    ['https://notostrivan.example/a.png', undefined],
  ] as const) {
    const send: Send = async (_url, _addresses, { headers }) => {
      expect((headers as Record<string, string>).Referer, url).toBe(referer)
      return new Response('picture')
    }
    expect(await (await fetchRemoteImage(url, { resolve: async () => [PUBLIC], send }))?.text()).toBe('picture')
  }
})

test('failures that may pass are tried again', async () => {
  for (const [statuses, answered, requests] of [
    [[404], 404, 1],
    [[503, 200], 200, 2],
    [[503, 0, 503], 503, 3],
    [[0, 0, 0], undefined, 3],
  ] as const) {
    let count = 0
    const send: Send = async () => {
      const status = statuses[count++]
      if (!status) throw new Error('connection refused')
      return new Response('', { status })
    }
    const response = await fetchRemoteImage('https://a.example/', { retryDelaysMs: [0, 0], resolve: async () => [PUBLIC], send })
    expect([response?.status, count]).toEqual([answered, requests])
  }
})

test('the first proxy with a web address counts, but not for this machine and what the user excepts', () => {
  const HTTPS_PROXY = 'http://proxy:1'
  for (const [url, environment, proxy] of [
    ['https://a.example', { HTTPS_PROXY: 'socks5://a:1', HTTP_PROXY: 'http://b:2', ALL_PROXY: 'http://c:3' }, 'http://b:2'],
    ['https://a.example', {}, undefined],
    ['http://localhost:11434/v1', { HTTPS_PROXY }, undefined],
    ['http://127.0.0.2/', { HTTPS_PROXY }, undefined],
    ['http://[::1]:80/', { HTTPS_PROXY }, undefined],
    ['http://127.evil.example/', { HTTPS_PROXY }, HTTPS_PROXY],
    ['https://office.firm.example', { HTTPS_PROXY, NO_PROXY: 'x.example, firm.example' }, undefined],
    ['https://office.FIRM.example', { HTTPS_PROXY, no_proxy: '*.firm.example' }, undefined],
    ['https://lawfirm.example', { HTTPS_PROXY, NO_PROXY: 'firm.example,' }, HTTPS_PROXY],
    ['https://firm.example', { HTTPS_PROXY, NO_PROXY: 'firm.example:8080' }, HTTPS_PROXY],
    ['https://firm.example', { HTTPS_PROXY, NO_PROXY: 'firm.example:443' }, undefined],
    ['http://10.1.2.3', { HTTPS_PROXY, NO_PROXY: '10.0.0.0/8' }, undefined],
    ['http://11.1.2.3', { HTTPS_PROXY, NO_PROXY: '10.0.0.0/8' }, HTTPS_PROXY],
    ['https://a.example', { HTTPS_PROXY, NO_PROXY: '*' }, undefined],
  ] as const)
    expect(proxyFor(url, environment), `${url} ${JSON.stringify(environment)}`).toBe(proxy)
})

test('requests wait until the system has told its proxy, and then go through it, but for those to this machine', async () => {
  for (const name of [...PROXY_VARIABLES, 'NO_PROXY', 'no_proxy']) vi.stubEnv(name, undefined)
  const before = getGlobalDispatcher()
  const asked: unknown[] = []
  const proxy = createServer().on('connect', ({ url }, socket) => {
    asked.push(url)
    socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
  })
  await new Promise<void>(resolve => proxy.listen(0, '127.0.0.1', resolve))
  try {
    const { port } = proxy.address() as AddressInfo
    void installProxy(async () => {
      await new Promise(resolve => setTimeout(resolve, 50))
      return `127.0.0.1:${port}`
    })
    await expect(fetchFromHost('https://firm.example/')).rejects.toThrow('fetch failed')
    expect(asked).toEqual(['firm.example:443'])
    expect((await fetchFromHost(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`)).status).toBe(200)
    expect(asked).toHaveLength(1)
  } finally {
    setGlobalDispatcher(before)
    vi.unstubAllEnvs()
    proxy.close()
  }
})

/** Two servers, and a request that carries a secret to the first. */
async function withTwoServers(run: (first: FakeServer, second: FakeServer) => Promise<void>): Promise<void> {
  const answer = ({ path }: HeardRequest, response: ServerResponse): void => {
    const [, status, location] = /^\/(\d+)\/(.*)$/.exec(path) ?? []
    if (location) response.writeHead(Number(status), { Location: decodeURIComponent(location) }).end()
    else response.end('answered')
  }
  const [first, second] = [await startFakeServer(answer), await startFakeServer(answer)]
  await run(first, second)
  await Promise.all([first.close(), second.close()])
}

test('a key and a question follow a redirect within their host, and never to another', async () => {
  await withTwoServers(async (first, second) => {
    const ask = async (status: number, location: string, init?: RequestInit) => {
      const response = await fetchFromHost(`${first.url}/${status}/${encodeURIComponent(location)}`, {
        headers: { 'X-Api-Key': 'secret' },
        ...init,
      })
      return response.ok ? response.text() : response.status
    }
    const question = { method: 'POST', body: 'the rent is 900' }
    expect(await ask(302, '/here')).toBe('answered')
    expect(await ask(307, '/here', question)).toBe('answered')
    expect(first.requests.at(-1)).toMatchObject({ method: 'POST', body: question.body })
    expect(await ask(302, '/here', question)).toBe(302)
    for (const status of [301, 302, 307, 308])
      await expect(ask(status, `${second.url}/there`)).rejects.toThrow(`sends requests on to ${new URL(second.url).host}`)
    await expect(ask(307, `${second.url}/there`, question)).rejects.toThrow('sends requests on')
    expect(second.requests).toEqual([])
  })
})

test('lists within lists without end are not read', async () => {
  const lists = (depth: number): string => '['.repeat(depth) + ']'.repeat(depth)
  const written = JSON.stringify({ text: `\\"${'['.repeat(1_000)}`, lists: Array(1_000).fill([{}]) })
  expect(await readJson(new Response(written))).toEqual(JSON.parse(written))
  expect(await readJson(new Response(lists(100)))).toEqual(JSON.parse(lists(100)))
  await expect(readJson(new Response(lists(1_000)))).rejects.toThrow('too deep')
})

test('a word without end, which would hold up the page that shows it, gets places where its line may end', async () => {
  const read = async (json: string) => ((await readJson(new Response(json))) as { name: string }).name
  const arabic = '\u0645'.repeat(100_000)
  for (const json of [JSON.stringify({ name: arabic }), `{"name":"${'\\u0645'.repeat(100_000)}"}`]) {
    const name = await read(json)
    expect(name.replaceAll(' ', '') === arabic).toBe(true)
    expect(Math.max(...name.split(' ').map(word => word.length))).toBeLessThan(1_000)
  }
  for (const name of ['iVBORw0KGgo'.repeat(1_000), '合同'.repeat(1_000), 'عقد الإيجار '.repeat(1_000)]) {
    expect((await read(JSON.stringify({ name }))) === name).toBe(true)
  }
})

test('an answer without an end is read up to its bound, and its connection closed', async () => {
  const endless = await startFakeServer(({ path }, response) => (path === '/slow' ? response.write(' ') : answerWithoutEnd(response)))
  expect((await readText((await fetch(endless.url)).body, 1_000_000)).length).toBeLessThan(1_200_000)
  await expect(fetch(endless.url).then(readJson)).rejects.toThrow('JSON')
  const slow = await fetch(`${endless.url}/slow`)
  await expect(readText(slow.body, 10, AbortSignal.timeout(20))).rejects.toThrow('timeout')
  await expect.poll(() => endless.busyConnections).toBe(0)
  await endless.close()
})

test('a time limit holds while memory is tidied up, and others may end the work before', async () => {
  setFlagsFromString('--expose-gc')
  const collect = runInNewContext('gc') as () => void
  const silent = createServer(() => undefined)
  await new Promise<void>(resolve => silent.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(silent.address() as AddressInfo).port}`
  const tidying = setInterval(collect, 20)
  const user = new AbortController()
  const asked = [timeLimit(200, user.signal), timeLimit(60_000, undefined, user.signal)].map(signal => fetchFromHost(address, { signal }))
  await expect(asked[0]).rejects.toMatchObject({ name: 'TimeoutError' })
  user.abort()
  await expect(asked[1]).rejects.toMatchObject({ name: 'AbortError' })
  clearInterval(tidying)
  silent.closeAllConnections()
  silent.close()
})
