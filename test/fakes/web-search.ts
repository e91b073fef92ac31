// The search services: Serper's API and DuckDuckGo's public pages, on one server.

import { answerJson, startFakeServer, type FakeServer } from './http-server'

export interface FakeSearch {
  readonly server: FakeServer
  /** Answers that replace the usual ones, by path. */
  readonly replies: Map<string, { status: number; body: unknown }>
}

const RESULT_PAGE = `<html><body>
  <a class="other" href="https://no.example">No</a>
  <a rel="nofollow" class="result__a" href="//duck.example/l/?x=1&amp;uddg=https%3A%2F%2Flaw.example%2F%3Fa%3D1&amp;rut=2">Law &amp;amp; <b>order</b></a>
  <a rel="nofollow" class="result__a" href="/relative">Nowhere</a>
  <a rel="nofollow" class="result__a" href="https://plain.example/">Plain</a>
</body></html>`

export async function startFakeSearch(): Promise<FakeSearch> {
  const replies = new Map<string, { status: number; body: unknown }>()
  const server = await startFakeServer(({ path }, response) => {
    const [route] = path.split('?')
    const replaced = replies.get(route!)
    if (replaced) return answerJson(response, replaced.body, replaced.status)
    switch (route) {
      case '/search':
        return answerJson(response, {
          organic: [{ title: 'One', link: 'https://one.example', snippet: 'First' }],
          answerBox: { snippet: 'Short' },
        })
      case '/images':
        return answerJson(response, { images: [{ original: 'https://a.example/1.png', link: 'https://a.example/p', imageWidth: 5 }] })
      case '/html/':
        return response.end(RESULT_PAGE)
      case '/':
        return response.end(`<script>load("vqd='4-12'")</script>`)
      case '/i.js':
        return answerJson(response, {
          results: [
            { title: 'Stock' },
            { title: 'Pic', image: 'https://b.example/2.png', url: 'https://b.example/p', width: 3, height: 4 },
          ],
        })
      default:
        return answerJson(response, {}, 404)
    }
  })
  return { server, replies }
}
