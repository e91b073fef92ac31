// The Ostrivan cloud's site as the program uses it: the device sign-in, API keys, and the tool endpoint that makes slides.

import { answerJson, startFakeServer, type FakeServer } from './http-server'

export interface FakeCloudSite {
  readonly server: FakeServer
  /** What the next questions for the approval are answered; "approved" when the list is empty. */
  readonly approvals: string[]
  /** API keys that were made, by their ids; a revoked one is gone. */
  readonly keys: Map<string, string>
  /** Answers that replace the usual ones, by path. */
  readonly replies: Map<string, { status: number; body: unknown }>
}

export async function startFakeCloudSite(): Promise<FakeCloudSite> {
  const approvals: string[] = []
  const keys = new Map<string, string>()
  const replies = new Map<string, { status: number; body: unknown }>()
  let lastKey = 0

  const server = await startFakeServer(({ path, headers, body }, response) => {
    const [route] = path.split('?')
    const replaced = replies.get(route!)
    if (replaced) return answerJson(response, replaced.body, replaced.status)
    const isSignedIn = headers.cookie === 'session=s1; region=eu'
    switch (route) {
      case '/api/office_addin_auth/device_code':
        return answerJson(response, { device_code: 'd 1', auth_url: `${server.url}/approve`, expires_in: 60, poll_interval: 0.01 })
      case '/api/office_addin_auth/token':
        return answerJson(response, { status: approvals.shift() ?? 'approved', access_token: 'a1' })
      case '/api/office_addin_auth/session':
        if (headers.authorization !== 'Bearer a1') return answerJson(response, {}, 401)
        return answerJson(response, {}, 200, { 'Set-Cookie': ['session=s1; Path=/; HttpOnly', 'region=eu'] })
      case '/api/api_tokens/create': {
        if (!isSignedIn) return answerJson(response, { message: 'Sign in first' }, 401)
        const id = `k${++lastKey}`
        keys.set(id, `token-${lastKey}`)
        return answerJson(response, { data: { token: keys.get(id), key_id: id } })
      }
      case '/api/api_tokens/revoke':
        if (isSignedIn) keys.delete((body as { key_id: string }).key_id)
        return answerJson(response, {})
      case '/tools/slide_generate':
        return response.end(
          `{"progress":1}\n${JSON.stringify({ status: 'ok', data: { pptx_url: 'wrapped', model: 'm1' } })}\n{"progress":2}\nbye\n`,
        )
      case '/tools/file/download':
        return response.end(JSON.stringify({ status: 'ok', data: { download_url: `${server.url}/deck.pptx` } }))
      case '/deck.pptx':
        return response.end('deck')
      default:
        return answerJson(response, {}, 404)
    }
  })
  return { server, approvals, keys, replies }
}
