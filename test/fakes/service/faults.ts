// What can go wrong between the program and the service, switched on for a route.

import type { ServerResponse } from 'node:http'
import { answerJson } from '../http-server'
import { Created, FileAnswer } from './routes'

export type Fault =
  /** An answer of that status, with that code. Nothing is done. */
  | { status: number; code?: string }
  /** The request is heard and never answered. */
  | 'silent'
  /** The connection breaks before anything is done. */
  | 'broken'
  /** All is done as asked, and then the connection breaks: the client cannot know. */
  | 'lost'
  /** Half of the answer's body comes, and then the connection breaks. */
  | 'cut'
  /** Half of the answer's body comes, and then nothing more. */
  | 'stalled'

export class Faults {
  readonly #faults = new Map<string, { fault: Fault; times: number }>()

  /** `route` as in the tables of the areas, such as "GET /api/documents/:id"; "*" is every one that has no fault of its own. */
  set(route: string, fault: Fault, times = Infinity): void {
    this.#faults.set(route, { fault, times })
  }

  clear(route?: string): void {
    if (route) this.#faults.delete(route)
    else this.#faults.clear()
  }

  get(route: string): Fault | undefined {
    return this.#faults.get(route)?.fault
  }

  take(route: string): Fault | undefined {
    const name = this.#faults.has(route) ? route : '*'
    const found = this.#faults.get(name)
    if (found && --found.times <= 0) this.#faults.delete(name)
    return found?.fault
  }
}

/** True when the fault has answered, so that nothing is to be done. */
export function failBefore(fault: Fault | undefined, response: ServerResponse): boolean {
  if (typeof fault === 'object') answerJson(response, { code: fault.code }, fault.status)
  else if (fault === 'broken') response.socket?.destroy()
  else if (fault !== 'silent') return false
  return true
}

export function answer(response: ServerResponse, value: unknown, fault?: Fault): void {
  if (fault === 'lost') return void response.socket?.destroy()
  if (value === undefined) return void response.writeHead(204).end()
  const { bytes, type, name } = value instanceof FileAnswer ? value : jsonAnswer(value instanceof Created ? value.value : value)
  const proposal = name && { 'Content-Disposition': `attachment; filename="report.pdf"; filename*=UTF-8''${encodeURIComponent(name)}` }
  response.writeHead(value instanceof Created ? 201 : 200, { 'Content-Type': type, 'Content-Length': bytes.length, ...proposal })
  if (fault !== 'cut' && fault !== 'stalled') return void response.end(bytes)
  response.write(bytes.subarray(0, Math.ceil(bytes.length / 2)), () => {
    if (fault === 'cut') response.socket?.destroy()
  })
}

function jsonAnswer(value: unknown): FileAnswer {
  return new FileAnswer(Buffer.from(JSON.stringify(value)), 'application/json')
}
