/*
 * Checks the fallback between the search services, and what each makes of its replies, against one
 * fake server that plays all of them. `services` points every address at it, and the path of a
 * request tells which service was meant. `fake.replies` overrides the standard reply of a path and
 * is cleared before each test, as is the list of requests. No cloud tool is given, so the first
 * service here is Serper, or DuckDuckGo when the key is empty.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { startFakeSearch, type FakeSearch } from '../../../test/fakes/web-search'
import { imageSearch, webSearch, type SearchServices } from '.'

let fake: FakeSearch
beforeAll(async () => void (fake = await startFakeSearch()))
afterAll(() => fake.server.close())
beforeEach(() => {
  fake.replies.clear()
  fake.server.requests.length = 0
})

const services = (serperKey: string): SearchServices => {
  const { url } = fake.server
  return { serperKey, serperUrl: url, duckUrl: url, duckHtmlUrl: url }
}

test('the first service that finds anything answers, and the last one tells why there is nothing', async () => {
  const plain = { title: 'Plain', url: 'https://plain.example/', snippet: '' }
  // The title keeps `&amp;`: entities are decoded once, not repeatedly.
  const law = { title: 'Law &amp; order', url: 'https://law.example/?a=1', snippet: '' }
  // An empty `replies` leaves the standard replies. A failing and an empty Serper both lead on to
  // DuckDuckGo. With nothing found there, the method is still 'duckduckgo'; 'error' is for a
  // failed request.
  for (const [key, replies, result] of [
    ['k', {}, { results: [{ title: 'One', url: 'https://one.example', snippet: 'First' }], answer: 'Short', method: 'serper' }],
    ['k', { '/search': { status: 500, body: {} } }, { results: [law, plain], method: 'duckduckgo' }],
    ['k', { '/search': { status: 200, body: { organic: [] } } }, { results: [law, plain], method: 'duckduckgo' }],
    ['', { '/html/': { status: 200, body: 'no results' } }, { results: [], method: 'duckduckgo' }],
    ['', { '/html/': { status: 503, body: {} } }, { results: [], method: 'error', error: 'duckduckgo: Error: http 503' }],
  ] as const) {
    fake.replies.clear()
    for (const [path, reply] of Object.entries(replies)) fake.replies.set(path, reply)
    expect(await webSearch(services(key), 'law & order')).toEqual(result)
  }
  fake.replies.clear()
  // The same page gives two hits above, so a single one here shows that `maximum` cuts.
  expect((await webSearch(services(''), 'x', 1)).results).toHaveLength(1)
})

test('pictures come with their source, without stock photographs', async () => {
  const found = {
    title: 'Pic',
    imageUrl: 'https://b.example/2.png',
    sourceUrl: 'https://b.example/p',
    source: 'b.example',
    width: 3,
    height: 4,
  }
  expect(await imageSearch(services(''), 'seal')).toEqual({ images: [found], method: 'duckduckgo' })
  // The last request is the second of the two, with the token from the first page and that page as
  // its referer.
  expect(fake.server.requests.at(-1)).toMatchObject({
    path: '/i.js?l=us-en&o=json&q=seal&vqd=4-12',
    headers: { referer: `${fake.server.url}/` },
  })

  // Twenty are wanted, but `num` below is 10, the most that is asked of this service.
  expect(await imageSearch(services('k'), 'seal', 20)).toEqual({
    images: [{ title: '', imageUrl: 'https://a.example/1.png', sourceUrl: 'https://a.example/p', source: 'a.example', width: 5 }],
    method: 'serper',
  })
  expect(fake.server.requests.at(-1)).toMatchObject({ body: { q: 'seal', num: 10 }, headers: { 'x-api-key': 'k' } })

  // The picture's host is a stock agency in mixed case, so Serper ends up with nothing.
  // DuckDuckGo's page then holds no token, and that last failure is the one reported.
  fake.replies.set('/images', { status: 200, body: { images: [{ imageUrl: 'https://media.GettyImages.example/1.png' }] } })
  fake.replies.set('/', { status: 200, body: 'nothing' })
  expect(await imageSearch(services('k'), 'seal')).toEqual({ images: [], method: 'error', error: 'duckduckgo: Error: no vqd token' })
})
