// The page's end of its link to the main process.

import { watchKeys } from '../keys'
import { type FromPage, type PageStart, type ToPage, type Wire, createWire } from '../wire'
import { reportContextMenu } from './context-menu'
import { askInOwnBoxes } from './questions'
import { keepFocus } from '../focus'
import { LEADS_AWAY, tellAboutKeys } from '../page-keys'
import { tellPresses } from '../pointer'
import type { PageLink } from './types'

declare global {
  /** The browser brings it; it takes a text to the main process. */
  var tellMain: (text: string) => void
  var pageStart: PageStart
  /** Called by the main process. */
  var hearMain: (text: string) => void
  var fileForMain: File | undefined
}

// Both are gone before the page's own scripts run.
const { tellMain, pageStart } = globalThis
Reflect.deleteProperty(globalThis, 'tellMain')
Reflect.deleteProperty(globalThis, 'pageStart')

const asks = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
const listeners = new Map<string, Set<(payload: unknown) => void>>()
const answerers = new Map<string, (...args: readonly unknown[]) => unknown>()
// An answer to the document that was here before a reload must not meet a question of this one.
let lastId = Math.floor(Math.random() * 2 ** 50)
let pathsAsked: Promise<unknown> = Promise.resolve()

const wire: Wire<FromPage> = createWire<ToPage, FromPage>({
  sendText: tellMain,
  receive,
  bytesWait: openSocket,
  firstParcel: lastId,
})
Object.defineProperty(globalThis, 'hearMain', { value: (text: string) => wire.receiveText(text) })

askInOwnBoxes(window)
keepFocus(window)
tellPresses(window)
const setShortcuts = watchKeys(window, (chord, leadsAway) => wire.send({ kind: 'key', chord, leadsAway }))
setShortcuts(pageStart.shortcuts)
reportContextMenu(window, request => wire.send({ kind: 'menu', ...request }))
window.addEventListener('focus', event => event.target === window && wire.send({ kind: 'focus', hasFocus: true }), true)
window.addEventListener('blur', event => event.target === window && wire.send({ kind: 'focus', hasFocus: false }), true)

navigation.addEventListener('navigate', event => {
  const { url, sameDocument } = event.destination
  // A link without an address leads here: the page would be loaded anew, without what the user has not saved.
  if (!sameDocument && url.startsWith(`${location.origin}/`)) return event.preventDefault()
  // Left to the browser, it would put an error in the page's place.
  if (/^(?:https?|about|blob|data|javascript):/.test(url)) return
  event.preventDefault()
  wire.send({ kind: 'leaving', url })
})

export const link: PageLink = {
  ask: (channel, ...values) => {
    if (pageStart.leadingChannels.includes(channel)) tellAboutKeys(LEADS_AWAY)
    return ask(id => ({ kind: 'ask', id, channel, values }))
  },
  tell: (channel, ...values) => wire.send({ kind: 'tell', channel, values }),
  listen: (channel, handler) => {
    const listening = listeners.get(channel) ?? new Set()
    listeners.set(channel, listening.add(handler))
    return () => void listening.delete(handler)
  },
  answer: (channel, handler) => {
    answerers.set(channel, handler)
    return () => {
      if (answerers.get(channel) === handler) answerers.delete(channel)
    }
  },
  pathOf: file => {
    const path = pathsAsked.then(() => {
      globalThis.fileForMain = file
      return ask(id => ({ kind: 'path', id })) as Promise<string>
    })
    pathsAsked = path.catch(() => undefined).finally(() => (globalThis.fileForMain = undefined))
    return path
  },
}

function ask(question: (id: number) => FromPage): Promise<unknown> {
  return new Promise((resolve, reject) => {
    asks.set(++lastId, { resolve, reject })
    wire.send(question(lastId))
  })
}

function receive(message: ToPage): void {
  if (message.kind === 'push') return listeners.get(message.channel)?.forEach(handler => handler(message.values[0]))
  if (message.kind === 'ask') return void answer(message.id, message.channel, message.values)
  if (message.kind === 'shortcuts') return setShortcuts(message.shortcuts)
  const asked = asks.get(message.id)
  asks.delete(message.id)
  if (message.kind === 'answer') asked?.resolve(message.values[0])
  else asked?.reject(Object.assign(new Error(message.message), message.code !== undefined && { code: message.code }))
}

async function answer(id: number, channel: string, values: readonly unknown[]): Promise<void> {
  try {
    // A page that is still loading has nothing to say.
    wire.send({ kind: 'answer', id, values: [await answerers.get(channel)?.(...values)] })
  } catch (error) {
    wire.send({ kind: 'failure', id, message: error instanceof Error ? error.message : String(error) })
  }
}

let hasSocket = false

function openSocket(): void {
  if (hasSocket) return
  hasSocket = true
  const socket = new WebSocket(pageStart.socket)
  socket.binaryType = 'arraybuffer'
  socket.onopen = () =>
    wire.setBytesRoad((parcel, bytes) => {
      socket.send(String(parcel))
      socket.send(bytes as Uint8Array<ArrayBuffer>)
    })
  let parcel = 0
  socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
    if (typeof data === 'string') parcel = Number(data)
    else wire.receiveBytes(parcel, new Uint8Array(data))
  }
  socket.onclose = () => {
    wire.useTextForBytes()
    wire.send({ kind: 'socketRefused' })
  }
}
