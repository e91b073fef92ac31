// The played service beside a development run (`npm run dev -- --fake-service`): its first page switches troubles on and off, and sign-ins
// are approved in the browser, as at the real one. It ends with the program that started it.

import type { ServerResponse } from 'node:http'
import { errorCode } from '../../../common'
import { answerJson } from '../http-server'
import { addVersion } from './documents'
import { fillExampleFirm } from './example-firm'
import { startFakeLegalService, type FakeLegalService } from './index'

/** Always the same, since a sign-in belongs to its address and outlives the run. */
const PORT = 46_170

interface Trouble {
  isOn: () => boolean
  set: (isOn: boolean) => void
}

const service = await startFakeLegalService(PORT).catch((error: unknown) => {
  if (errorCode(error) !== 'EADDRINUSE') throw error
  console.warn('[fake service] plays already')
  return undefined
})
if (service) await play(service)
process.stdout.write(`http://127.0.0.1:${PORT}\n`)
process.stdin.once('close', () => process.exit()).resume()

async function play({ firm, devices, faults, routes }: FakeLegalService): Promise<void> {
  await fillExampleFirm(firm)
  // Those of earlier runs.
  for (let number = 1; number < 100; number++) devices.sessions.set(`kestro_device_${number}`, devices.user)

  const faultOf = (fault: Parameters<typeof faults.set>[1], ...names: string[]): Trouble => ({
    isOn: () => faults.get(names[0]!) === fault,
    set: isOn => names.forEach(name => (isOn ? faults.set(name, fault) : faults.clear(name))),
  })
  const once = (act: () => void): Trouble => ({ isOn: () => false, set: act })
  const troubles: Record<string, Trouble> = {
    'Nothing answers': faultOf('broken', '*'),
    'Everything is too much for the plan': faultOf({ status: 429 }, '*'),
    'This device may do nothing more': faultOf({ status: 403, code: 'insufficient_scope' }, '*'),
    'Uploads arrive, and their answers do not': faultOf('lost', 'POST /api/documents/:id/versions', 'POST /api/office/documents'),
    'Downloads break off': faultOf('cut', 'GET /api/documents/:id/versions/:version/file'),
    'No new documents are left': { isOn: () => firm.documentsLeft === 0, set: isOn => (firm.documentsLeft = isOn ? 0 : Infinity) },
    'Reading new documents takes long': { isOn: () => firm.slowness > 0, set: isOn => (firm.slowness = isOn ? 15 : 0) },
    'Sign everybody out': once(() => devices.sessions.clear()),
    'A colleague saves every document': once(() => {
      for (const document of firm.documents) addVersion(firm, document, document.versions.at(-1)!.bytes)
    }),
  }

  routes.set('GET /', (_, response) => {
    const buttons = Object.entries(troubles).map(([name, { isOn }]) => button('trouble', name, isOn() ? `✓ ${name}` : name))
    answerPage(response, 'The played service', buttons)
  })
  routes.set('POST /', ({ body }, response) => {
    const trouble = troubles[new URLSearchParams(body as string).get('trouble') ?? '']
    trouble?.set(!trouble.isOn())
    response.writeHead(303, { Location: '/' }).end()
  })

  let hasDecided = false
  routes.set('GET /device', ({ path }, response) => {
    const people = firm.users.map(({ id, firstName, lastName }) => button('user', `${id}`, `Sign in as ${firstName} ${lastName}`))
    answerPage(response, new URL(path, 'http://localhost').searchParams.get('code') ?? '', [...people, button('user', '', 'Decline')])
  })
  routes.set('POST /device', ({ body }, response) => {
    const user = firm.users.find(({ id }) => `${id}` === new URLSearchParams(body as string).get('user'))
    devices.user = user ?? devices.user
    devices.approvals.push(user ? 'approved' : 'access_denied')
    hasDecided = true
    answerPage(response, 'You can go back to the program.', [])
  })
  routes.set('POST /api/device/token', (_, response) => {
    if (!hasDecided) return answerJson(response, { error: 'authorization_pending' }, 400)
    hasDecided = false
    return devices.answer('POST /api/device/token', '', response)
  })
}

function button(name: string, value: string, label: string): string {
  return `<p><button name="${name}" value="${value}">${label}</button></p>`
}

function answerPage(response: ServerResponse, title: string, buttons: readonly string[]): void {
  const style = 'font: 16px system-ui; max-width: 30em; margin: 4em auto'
  const html = `<!doctype html><title>${title}</title><body style="${style}"><h1>${title}</h1><form method="post">${buttons.join('')}</form>`
  response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(html)
}
