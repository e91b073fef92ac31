// How the areas of the service say what they answer: one table for each, from method and path to a function.

import type { ServerResponse } from 'node:http'
import type { HeardRequest } from '../http-server'
import type { Firm, ServiceUser } from './firm'

export interface Call extends HeardRequest {
  query: URLSearchParams
  /** What stands in the path where the route says ":id". */
  params: Record<string, string>
  user: ServiceUser
}

/**
 * "GET /api/documents/:id" and its answer: a value goes out as JSON, nothing as 204, a `Created` value as 201, a `FileAnswer` as bytes. A
 * `Refusal` that is thrown is answered as such.
 */
export type Routes = Record<string, (call: Call, firm: Firm) => unknown>

export class FileAnswer {
  constructor(
    readonly bytes: Uint8Array,
    readonly type = 'application/octet-stream',
    /** The service proposes it for saving. */
    readonly name?: string,
  ) {}
}

export class Created {
  constructor(readonly value: unknown) {}
}

/** `refuse(404, 'not_found')` wherever a server would look at what it was sent. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    readonly fields: object = {},
  ) {
    super(`${status} ${code}`)
  }
}

export function refuse(status: number, code: string, fields?: object): never {
  throw new Refusal(status, code, fields)
}

/** Refuses with 400 unless `isRight`; `what` tells the reader of a failed test what was wrong with the request. */
export function demand(isRight: unknown, what: string): asserts isRight {
  if (!isRight) refuse(400, 'bad_request', { message: what })
}

/** Answers in place of the usual ones, for what no fault can say. */
export type OwnAnswer = (request: HeardRequest, response: ServerResponse) => unknown

export interface Found {
  route: string
  params: Record<string, string>
}

export function findRoute(routes: Routes, method: string, path: string): Found | undefined {
  const parts = path.split('/')
  for (const route of Object.keys(routes)) {
    const [verb, pattern] = route.split(' ') as [string, string]
    const names = pattern.split('/')
    if (verb !== method || names.length !== parts.length) continue
    if (!names.every((name, index) => name.startsWith(':') || name === parts[index])) continue
    const given = names.flatMap((name, index) => (name.startsWith(':') ? [[name.slice(1), decodeURIComponent(parts[index]!)]] : []))
    return { route, params: Object.fromEntries(given) as Record<string, string> }
  }
  return undefined
}
