// The legal service on this machine, with a memory: what is sent is checked as strictly as the service does it, and found again later.

import type { ServerResponse } from 'node:http'
import { answerJson, startFakeServer, type FakeServer, type HeardRequest } from '../http-server'
import { COUNTERPARTY_ROUTES } from './counterparties'
import { Devices } from './devices'
import { DOCUMENT_ROUTES } from './documents'
import { DRAFTING_ROUTES } from './drafting'
import { Faults, answer, failBefore } from './faults'
import { Firm } from './firm'
import { LIBRARY_ROUTES } from './library'
import { PLAYBOOK_ROUTES } from './playbooks'
import { PROJECT_ROUTES } from './projects'
import { REGISTRY_ROUTES } from './registry'
import { Refusal, findRoute, type OwnAnswer, type Routes } from './routes'
import { TEXT_ROUTES } from './texts'

export { addDocument, addVersion } from './documents'
export { wordDocument } from './word-document'
export type { ServiceDocument, ServiceProject, ServiceUser } from './firm'

/** One table for each area of the service. */
const ROUTES: Routes = {
  'GET /api/user': ({ user }) => user,
  ...PLAYBOOK_ROUTES,
  ...REGISTRY_ROUTES,
  ...COUNTERPARTY_ROUTES,
  ...DOCUMENT_ROUTES,
  ...TEXT_ROUTES,
  ...DRAFTING_ROUTES,
  ...LIBRARY_ROUTES,
  ...PROJECT_ROUTES,
}

/**
 * Keeps one firm, its devices and its planned faults for as long as the object lives, so what one
 * request stores the next one finds. A test can reach into these fields between requests.
 */
export class FakeLegalService {
  readonly firm = new Firm()
  readonly devices = new Devices(this.firm.users[0]!)
  readonly faults = new Faults()
  /** By method and path without the query: "GET /api/documents". */
  readonly routes = new Map<string, OwnAnswer>()
  /**
   * Set only after construction, by startFakeLegalService, because the server needs a handler that
   * calls back into this object. answer reads its url, so it must not run before that.
   */
  server!: FakeServer

  close(): Promise<void> {
    return this.server.close()
  }

  /**
   * The order of the steps decides who gets through: a test's own answers first, then the paths
   * that need no session, then the bearer token, and only then the route tables.
   */
  async answer(request: HeardRequest, response: ServerResponse): Promise<unknown> {
    const { method, path, headers } = request
    const { pathname, searchParams: query } = new URL(path, this.server.url)
    const asked = `${method} ${pathname}`
    const own = this.routes.get(asked)
    // An answer from the routes map replaces everything below it, the check of the token included.
    if (own) return own(request, response)
    if (asked === 'GET /api/law-branches') return answerJson(response, [])
    if (this.devices.answer(asked, this.server.url, response)) return undefined

    // A missing header becomes an empty token, which goes through the same lookup as a wrong one
    // and ends in the same 401 when no session has it.
    const token = headers.authorization?.replace('Bearer ', '') ?? ''
    const user = this.devices.sessions.get(token)
    if (!user) return answerJson(response, { error: 'invalid_token' }, 401)
    if (asked === 'DELETE /api/device/sessions/current') {
      this.devices.sessions.delete(token)
      return response.writeHead(204).end()
    }

    const found = findRoute(ROUTES, method, pathname)
    if (!found) return answerJson(response, { code: 'not_found' }, 404)
    // A fault is taken only after the session and the route are found, so a request that ends in
    // 401 or 404 uses none up.
    const fault = this.faults.take(found.route)
    if (failBefore(fault, response)) return undefined
    try {
      return answer(response, await ROUTES[found.route]!({ ...request, query, params: found.params, user }, this.firm), fault)
    } catch (error) {
      // A handler refuses by throwing, from any depth. Whatever else is thrown counts as a mistake
      // in the fake: it is logged and answered with 500.
      if (error instanceof Refusal) return answerJson(response, { code: error.code, ...error.fields }, error.status)
      console.error(`[fake service] ${asked}:`, error)
      return answerJson(response, { code: 'internal' }, 500)
    }
  }
}

/**
 * Without a port the choice is left to startFakeServer. The handler closes over the service, whose
 * server is filled in as soon as the start has finished.
 */
export async function startFakeLegalService(port?: number): Promise<FakeLegalService> {
  const service = new FakeLegalService()
  service.server = await startFakeServer((request, response) => service.answer(request, response), port)
  return service
}
