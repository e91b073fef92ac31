// Answers every request of every page. Pages see the files of their own folder, the program's fonts and the schemes that the program
// serves; there is no other network for them.

import { randomBytes } from 'node:crypto'
import { readFile, stat } from 'node:fs/promises'
import { extname, join } from 'node:path'
import type { Protocol } from 'devtools-protocol'
import { FONTS_FOLDER } from '../launch'
import { ProtocolError, type Session, ignoreGone } from '../protocol'
import type { Page, SchemeResponse, Schemes } from '../types'
import { QUESTION_PATH } from '../wire'
import { FILE_TOKEN, type Loopback } from './loopback'
import type { LivePage } from './page'
import { contentType, pageHeaders } from './page-files'

/** Shows the message of a page that waits for it. False when the user may refuse, and does. */
export type AskUser = (page: Page, message: string, mayRefuse: boolean) => Promise<boolean>

export interface ServeOptions {
  resources: string
  loopback: () => Promise<Loopback>
  pages: () => readonly LivePage[]
  /** Where the document around the pages and its pictures lie: the browser reads them itself. */
  frameFiles: string
  askUser: AskUser
  leaving: (page: LivePage, url: string, isNewWindow: boolean) => void
}

export interface Server extends Schemes {
  /** Answers what is asked in this browser. */
  attach(browser: Session): void
}

interface Answer {
  status: number
  headers: Record<string, string>
  body: Uint8Array | { file: string }
}

type Verdict = 'allowed' | Extract<Protocol.Network.ErrorReason, 'Aborted' | 'BlockedByClient'>

/** One folder for all pages. */
const FONTS = `/${FONTS_FOLDER}/`
const INSTALLED_FONTS = `${FONTS}installed/`

/** Until a page that has asked the user too often may ask again. */
const UNHEARD_MS = 1_000

/** From this size on the browser gets them from the loopback port: that is much faster than the pipe, and has no end at 100 MB. */
const LARGE_BYTES = 262_144

export function createServer({ resources, loopback, pages, frameFiles, leaving, askUser }: ServeOptions): Server {
  const schemes = new Map<string, Parameters<Schemes['serve']>[1]>()
  let findFont: Parameters<Schemes['serveFonts']>[0] = async () => undefined

  const answerTo = async ({ frameId, resourceType, request }: Protocol.Fetch.RequestPausedEvent): Promise<Answer | Verdict> => {
    const address = new URL(request.url)
    const asking = pages().find(page => page.frameId === frameId)
    const owner = pages().find(page => page.origin === address.origin)
    if (!asking && request.url.startsWith(frameFiles)) return 'allowed'
    if (resourceType === 'Document') {
      if (owner?.address !== request.url) {
        if (asking && !owner) leaving(asking, request.url, false)
        // The page that wanted to leave stays as it is.
        return 'Aborted'
      }
      // A page that puts the address of another, or its own, into a frame must not take that one's place.
      if (owner.frameId && owner.frameId !== frameId) return 'Aborted'
      owner.frameId = frameId
    }
    if (owner && asking && owner !== asking) return 'BlockedByClient'
    if (asking && address.pathname === QUESTION_PATH) return { status: 200, headers: {}, body: await answerQuestion(asking, address) }
    if (owner && address.pathname.startsWith(INSTALLED_FONTS)) {
      const font = await findFont(address, owner)
      return { status: font ? 200 : 404, headers: {}, body: font ?? new Uint8Array() }
    }
    if (owner) return pageFile(join(resources, address.pathname.startsWith(FONTS) ? '' : owner.options.folder, pathIn(address)))
    const serve = schemes.get(address.protocol.slice(0, -1))
    return serve && asking ? schemeAnswer(await serve(address, asking)) : 'BlockedByClient'
  }

  const answerQuestion = async (page: LivePage, { searchParams }: URL): Promise<Uint8Array> => {
    // It stands still, and counts as hung when it goes on like this.
    if (!page.interruptions.take()) return new Promise(resolve => setTimeout(resolve, UNHEARD_MS, Buffer.from('false')))
    page.isAsking = true
    try {
      const isConfirmed = await askUser(page, searchParams.get('message') ?? '', searchParams.get('kind') === 'confirm')
      return Buffer.from(String(isConfirmed))
    } finally {
      page.isAsking = false
    }
  }

  const pageFile = async (path: string): Promise<Answer> => {
    const nonce = newNonce()
    const { port } = await loopback()
    const answer = fileAnswer(path, pageHeaders({ nonce, port, schemes: [...schemes.keys()] }))
    if (extname(path) !== '.html') return answer
    // Components that make style elements find the nonce for them in the first one.
    const html = (await readFile(path, 'utf8'))
      .replace('<head>', `<head><meta property="csp-nonce" nonce="${nonce}">`)
      .replaceAll('<style>', `<style nonce="${nonce}">`)
    return { ...answer, body: Buffer.from(html) }
  }

  const send = async (browser: Session, requestId: string, answer: Answer | Verdict): Promise<void> => {
    if (answer === 'allowed') return browser.send('Fetch.continueRequest', { requestId })
    if (typeof answer === 'string') return browser.send('Fetch.failRequest', { requestId, errorReason: answer })
    const { status, headers, body } = answer
    const size = 'file' in body ? (await stat(body.file)).size : body.length
    if (size >= LARGE_BYTES) {
      const { url, token } = (await loopback()).offer(body, status, headers)
      return browser.send('Fetch.continueRequest', { requestId, url, headers: [{ name: FILE_TOKEN, value: token }] })
    }
    const bytes = 'file' in body ? await readFile(body.file) : Buffer.from(body.buffer, body.byteOffset, body.byteLength)
    await browser.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
      body: bytes.toString('base64'),
    })
  }

  return {
    serve: (scheme, serve) => void schemes.set(scheme, serve),
    serveFonts: find => void (findFont = find),
    attach: browser => {
      browser.on('Fetch.requestPaused', event => {
        answerTo(event)
          .then(answer => send(browser, event.requestId, answer))
          .catch((error: unknown) => {
            // The page may be gone before its answer comes.
            if (error instanceof ProtocolError) return
            const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT'
            if (!isMissing) console.error(event.request.url, error)
            return send(browser, event.requestId, { status: isMissing ? 404 : 500, headers: {}, body: new Uint8Array() })
          })
          .catch(ignoreGone)
      })
      browser.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }).catch(ignoreGone)
    },
  }
}

function fileAnswer(file: string, headers: Record<string, string>): Answer {
  return { status: 200, headers: { 'Content-Type': contentType(file), ...headers }, body: { file } }
}

function schemeAnswer({ status, headers, body = new Uint8Array() }: SchemeResponse): Answer {
  return { status, headers: { ...('file' in body && { 'Content-Type': contentType(body.file) }), ...headers }, body }
}

/** The address has no ".." left in it, but an escaped slash or backslash could still bring one. */
function pathIn(address: URL): string {
  return decodeURIComponent(address.pathname)
    .split(/[\\/]/)
    .filter(name => name !== '..')
    .join('/')
}

function newNonce(): string {
  return randomBytes(18).toString('base64url')
}
