// The legal service's HTTP API as the program uses it: the sign-in by a code, the profile, and whatever a test lets it answer.

import type { ServerResponse } from 'node:http'
import { answerJson, startFakeServer, type FakeServer, type HeardRequest } from './http-server'

export interface FakeLegalService {
  readonly server: FakeServer
  /** What the coming questions for a token are answered; "approved" when the list is empty. Others are codes of refusals. */
  readonly approvals: (string | Refusal)[]
  /** Tokens that were issued and not revoked, with their users. */
  readonly sessions: Map<string, ServiceUser>
  /** Replaces fields of the answer that offers a code. */
  offer: Record<string, unknown>
  /** Answers in place of the usual ones or beside them, by method and path without the query: "GET /api/documents". */
  readonly routes: Map<string, (request: HeardRequest, response: ServerResponse) => unknown>
  /** Whoever approves next. */
  user: ServiceUser
  close(): Promise<void>
}

export interface ServiceUser {
  id: number
  email?: string
  firstName?: string
  lastName?: string
}

export interface Refusal {
  status?: number
  body: unknown
}

export async function startFakeLegalService(): Promise<FakeLegalService> {
  let lastToken = 0
  const server = await startFakeServer((request, response) => {
    const { method, path, headers } = request
    const route = `${method} ${path.split('?')[0]}`
    const own = service.routes.get(route)
    if (own) return own(request, response)
    if (route === 'GET /api/law-branches') return answerJson(response, [])
    if (route === 'POST /api/device/code') {
      return answerJson(response, {
        device_code: 'd1',
        user_code: 'KX42-7QMP',
        verification_uri_complete: `${server.url}/device?code=KX42-7QMP`,
        expires_in: 600,
        interval: 1,
        ...service.offer,
      })
    }
    if (route === 'POST /api/device/token') {
      const approval = service.approvals.shift() ?? 'approved'
      if (approval !== 'approved') {
        const { status = 400, body } = typeof approval === 'string' ? { body: { error: approval } } : approval
        return answerJson(response, body, status)
      }
      const token = `kestro_device_${++lastToken}`
      service.sessions.set(token, service.user)
      return answerJson(response, { access_token: token, user: service.user })
    }

    const token = headers.authorization?.replace('Bearer ', '') ?? ''
    const user = service.sessions.get(token)
    if (!user) return answerJson(response, { error: 'invalid_token' }, 401)
    if (route === 'GET /api/user') return answerJson(response, user)
    if (route === 'DELETE /api/device/sessions/current') {
      service.sessions.delete(token)
      return response.writeHead(204).end()
    }
    return answerJson(response, { code: 'not_found' }, 404)
  })
  const service: FakeLegalService = {
    server,
    approvals: [],
    sessions: new Map(),
    offer: {},
    routes: new Map(),
    user: { id: 7, email: 'ana.sousa@firm.example', firstName: 'Ana', lastName: 'Sousa' },
    close: () => server.close(),
  }
  return service
}
