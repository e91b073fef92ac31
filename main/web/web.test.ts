import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { fetchWithSsrfGuard, sendToAddresses, type Send } from './guarded-fetch'
import { proxyAddress } from './proxy'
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

test('the first proxy with a web address counts', () => {
  expect(proxyAddress({ HTTPS_PROXY: 'socks5://a:1', HTTP_PROXY: 'http://b:2', ALL_PROXY: 'http://c:3' })).toBe('http://b:2')
  expect(proxyAddress({})).toBeUndefined()
})
