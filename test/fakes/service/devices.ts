// Signing in by a code, and the tokens that come of it. These requests are made before there is a user.

import type { ServerResponse } from 'node:http'
import { answerJson } from '../http-server'
import type { ServiceUser } from './firm'

/** The answer to a question for a token that is no approval. */
export interface TokenRefusal {
  status?: number
  body: unknown
}

export class Devices {
  /** What the coming questions for a token are answered; "approved" when the list is empty. Others are codes of refusals. */
  readonly approvals: (string | TokenRefusal)[] = []
  /** Tokens that were issued and not revoked, with their users. */
  readonly sessions = new Map<string, ServiceUser>()
  /** Replaces fields of the answer that offers a code. */
  offer: Record<string, unknown> = {}
  #lastToken = 0

  constructor(
    /** Whoever approves next. */
    public user: ServiceUser,
  ) {}

  /** For a device that is signed in already. */
  issueToken(user = this.user): string {
    const token = `kestro_device_${++this.#lastToken}`
    this.sessions.set(token, user)
    return token
  }

  /** True when the request was one of these. */
  answer(route: string, serverUrl: string, response: ServerResponse): boolean {
    if (route === 'POST /api/device/code') answerJson(response, { ...codeOffer(serverUrl), ...this.offer })
    else if (route === 'POST /api/device/token') this.#answerToken(response)
    else return false
    return true
  }

  #answerToken(response: ServerResponse): void {
    const approval = this.approvals.shift() ?? 'approved'
    if (approval === 'approved') return answerJson(response, { access_token: this.issueToken(), user: this.user })
    const { status = 400, body } = typeof approval === 'string' ? { body: { error: approval } } : approval
    answerJson(response, body, status)
  }
}

function codeOffer(serverUrl: string) {
  return {
    device_code: 'd1',
    user_code: 'KX42-7QMP',
    verification_uri_complete: `${serverUrl}/device?code=KX42-7QMP`,
    expires_in: 600,
    interval: 1,
  }
}
