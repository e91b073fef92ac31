// A desktop runtime in memory: hosts are tested against it without a browser. It answers dialogs as the test says and
// keeps what was pushed, shown and opened.

import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PageQuestions } from '../../runtime/page-questions'
import { emitter } from '../../runtime/signal'
import { createWire } from '../../runtime/wire'
import type {
  AppWindow,
  MenuItem,
  MessageOptions,
  OpenDialogOptions,
  Page,
  PageAction,
  PageOptions,
  QuestionOptions,
  Rectangle,
  Runtime,
  SaveDialogOptions,
  SchemeResponse,
  View,
  WindowOptions,
} from '../../runtime/types'

export type { Emitter } from '../../runtime/signal'

type Handler = (from: Page, ...args: unknown[]) => unknown

export interface FakePage extends View {
  readonly options: PageOptions
  /** What was pushed to the page, oldest first. */
  readonly pushed: { channel: string; payload: unknown }[]
  /** The files that the user has dropped on the page. */
  readonly given: Set<string>
  /** The user has just pressed a key or button. */
  isPressed: boolean
  readonly ran: readonly PageAction[]
  /** What the page answers when it is asked, by channel; it does not answer others. */
  readonly answers: Map<string, (...args: readonly unknown[]) => unknown>
  readonly isVisible: boolean
  readonly bounds: Rectangle | undefined
  /** Ends the page as its own process would when it dies. */
  end(): void
}

export interface FakeRuntime extends Runtime {
  /** Asks as the page would; its channels are not held against its options. */
  ask(from: Page, channel: string, ...args: unknown[]): Promise<unknown>
  tell(from: Page, channel: string, ...args: unknown[]): void
  openWindow(options?: Partial<WindowOptions>): Promise<AppWindow>
  /** A page of any kind, in a window of its own. */
  openPage(kind?: string): Promise<FakePage>
  /** What the next dialogs answer; a dialog that finds no answer fails the test. */
  readonly answers: { open: (readonly string[])[]; save: (string | undefined)[]; message: number[] }
  readonly shown: { open: OpenDialogOptions[]; save: SaveDialogOptions[]; message: MessageOptions[] }
  readonly opened: string[]
  readonly trashed: string[]
  readonly printed: string[]
  applicationMenu: readonly MenuItem[]
  schemeAnswer(address: string, page: Page): Promise<SchemeResponse>
  /** Removes the folders that it made. */
  dispose(): void
}

/** In a folder that an earlier one has used it finds what that has left. */
export function fakeRuntime(root = mkdtempSync(join(tmpdir(), 'dovetrail-test-'))): FakeRuntime {
  const folder = (name: string) => {
    const path = join(root, name)
    mkdirSync(path, { recursive: true })
    return path
  }
  const folders = {
    appData: folder('app-data'),
    userData: folder('user-data'),
    documents: folder('documents'),
    downloads: folder('downloads'),
    temporary: folder('temporary'),
    home: folder('home'),
    resources: folder('resources'),
  }
  const handlers = new Map<string, Handler>()
  const schemes = new Map<string, (address: URL, page: Page) => Promise<SchemeResponse>>()
  const windows: AppWindow[] = []
  const pageCreated = emitter<Page>()
  const quitting = emitter()
  const quitQuestions: (() => Promise<boolean>)[] = []
  let lastId = 0

  const openWindow = async (options: Partial<WindowOptions> = {}): Promise<AppWindow> => {
    const views: FakePage[] = []
    const closeQuestions: (() => Promise<boolean>)[] = []
    const closed = emitter()
    const window = {
      id: ++lastId,
      isDestroyed: false,
      isMinimized: false,
      isFullScreen: false,
      hasMenuBar: options.hasNoMenuBar !== true,
      contentSize: { width: options.width ?? 1360, height: options.height ?? 900 },
      addView(view: PageOptions) {
        const page = createPage(view)
        views.push(page)
        page.destroyed.listen(() => void views.splice(views.indexOf(page), 1))
        return page
      },
      expectView: async () => undefined,
      openDialog: (page: PageOptions) => window.addView(page),
      untilRest: async () => undefined,
      views: () => views,
      setTitle: () => undefined,
      setProgress: () => undefined,
      otherScreens: async () => [],
      setBounds: () => undefined,
      setFullScreen: () => undefined,
      reveal: () => undefined,
      lead: <Result>(run: () => Promise<Result>) => run(),
      minimize: () => undefined,
      async close() {
        for (const question of closeQuestions) if (!(await question())) return
        window.destroy()
      },
      destroy() {
        if (window.isDestroyed) return
        window.isDestroyed = true
        for (const page of [...views, window.page]) page.end()
        windows.splice(windows.indexOf(window as unknown as AppWindow), 1)
        closed.emit()
      },
      askBeforeClose: (question: () => Promise<boolean>) => void closeQuestions.push(question),
      resized: emitter<{ width: number; height: number }>(),
      moving: emitter(),
      focused: emitter(),
      closed,
      page: undefined as unknown as FakePage,
    }
    const createPage = (page: PageOptions): FakePage => {
      const made = fakePage(++lastId, page, window as unknown as AppWindow)
      pageCreated.emit(made)
      return made
    }
    window.page = createPage(options.page ?? { kind: 'shell', folder: '', bridge: '', channels: [] })
    windows.push(window as unknown as AppWindow)
    return window as unknown as AppWindow
  }

  const pages = () => windows.flatMap(window => [window.page, ...window.views()])

  const runtime: FakeRuntime = {
    answers: { open: [], save: [], message: [] },
    shown: { open: [], save: [], message: [] },
    opened: [],
    trashed: [],
    printed: [],
    applicationMenu: [],
    openWindow,
    openPage: async (kind = 'test') => (await openWindow({ page: { kind, folder: '', bridge: '', channels: [] } })).page as FakePage,
    ask: async (from, channel, ...args) => {
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`nobody answers ${channel}`)
      return carried(await handler(from, ...carried(args)))
    },
    tell: (from, channel, ...args) => void handlers.get(channel)?.(from, ...carried(args)),
    schemeAnswer: (address, page) => schemes.get(new URL(address).protocol.slice(0, -1))!(new URL(address), page),
    // Something may still be written there.
    dispose: () => rmSync(root, { recursive: true, force: true, maxRetries: 3 }),

    program: {
      isPackaged: true,
      version: '0.0.0',
      manifest: {},
      windowSize: { width: 1360, height: 900 },
      commandLine: [],
      workingFolder: root,
      folders,
      setTexts: () => undefined,
      start: async () => undefined,
      takeLock: async () => true,
      secondStart: emitter(),
      askBeforeQuit: question => void quitQuestions.unshift(question),
      quitting,
      allWindowsClosed: emitter(),
      async quit() {
        for (const question of quitQuestions) if (!(await question())) return
        quitting.emit()
      },
      diagnose: async () => ({ processes: [], graphics: {} }),
    },
    channels: {
      answer: answers => Object.entries(answers).forEach(([channel, handler]) => handlers.set(channel, handler as Handler)),
      listen: listeners => Object.entries(listeners).forEach(([channel, handler]) => handlers.set(channel, handler as Handler)),
    },
    windows: {
      open: openWindow,
      all: () => windows,
      focused: () => windows.at(-1),
      pages,
      page: id => pages().find(page => page.id === id),
      pageCreated,
    },
    menus: {
      setApplicationMenu: items => void (runtime.applicationMenu = items),
      update: () => undefined,
      popup: () => undefined,
    },
    dialogs: {
      open: async (_, options) => {
        runtime.shown.open.push(options)
        return nextAnswer(runtime.answers.open, options.title)
      },
      save: async (_, options) => {
        runtime.shown.save.push(options)
        return nextAnswer(runtime.answers.save, options.title)
      },
      message: async (_, options) => {
        runtime.shown.message.push(options)
        const answer = nextAnswer(runtime.answers.message, options.message)
        if (answer === GOES_BY_ITSELF) await options.until
        if (answer === options.leadsAway?.button) await options.leadsAway.run()
        return answer
      },
    },
    clipboard: { write: async () => undefined, readText: async () => '' },
    printing: {
      toPdf: async html => {
        runtime.printed.push(html)
        // For tests of what the user does meanwhile.
        if (html === 'endless') await new Promise(() => undefined)
        return new TextEncoder().encode('%PDF-1.7\n')
      },
      hasPrinter: async () => true,
      toPaper: async () => true,
    },
    secrets: {
      encrypt: async secret => new TextEncoder().encode(`sealed:${btoa(encodeURIComponent(secret))}`),
      decrypt: async bytes => {
        const sealed = /^sealed:(.*)$/.exec(new TextDecoder().decode(bytes))
        return sealed ? decodeURIComponent(atob(sealed[1]!)) : undefined
      },
    },
    desktop: {
      openUrl: async url => void runtime.opened.push(url),
      openPath: async path => void runtime.opened.push(path),
      reveal: async path => void runtime.opened.push(path),
      trash: async path => {
        rmSync(path)
        runtime.trashed.push(path)
      },
      openTrash: async () => undefined,
      readProxy: async () => undefined,
      setColorScheme: () => undefined,
      locale: 'en-US',
    },
    schemes: { serve: (scheme, answer) => void schemes.set(scheme, answer), serveFonts: () => undefined },
    guards: { leaving: emitter(), contextMenu: emitter() },
  }
  return runtime
}

function fakePage(id: number, options: PageOptions, window: AppWindow): FakePage {
  const destroyed = emitter()
  const questions = new PageQuestions((id, channel, values) => {
    const answer = async (): Promise<unknown> => page.answers.get(channel)?.(...carried(values))
    void answer().then(
      value => questions.answered(id, carried(value)),
      (error: Error) => questions.failed(id, error.message),
    )
  })
  const page = {
    id,
    kind: options.kind,
    options,
    window,
    isDestroyed: false,
    isVisible: false,
    bounds: undefined as Rectangle | undefined,
    pushed: [] as { channel: string; payload: unknown }[],
    push(channel: string, payload?: unknown) {
      if (!page.isDestroyed) page.pushed.push({ channel, payload: carried(payload) })
    },
    given: new Set<string>(),
    isPressed: false,
    ran: [] as PageAction[],
    wasGiven: (path: string) => page.given.has(path),
    takePress: async () => page.isPressed,
    zoom: 1,
    isWrittenIn: false,
    hasWaitingKeys: false,
    untilWritten: async () => undefined,
    answers: new Map<string, (...args: readonly unknown[]) => unknown>(),
    ask: async <Answer>(channel: string, options: QuestionOptions<Answer>, ...values: readonly unknown[]) =>
      page.isDestroyed ? undefined : questions.ask(channel, options, values),
    focus: () => undefined,
    run: (action: PageAction) => void page.ran.push(action),
    reload: async () => undefined,
    restart: async () => undefined,
    capture: async () => new Uint8Array(),
    show: () => void (page.isVisible = true),
    hide: () => void (page.isVisible = false),
    setBounds: (bounds: Rectangle) => void (page.bounds = bounds),
    close: () => page.end(),
    end() {
      if (page.isDestroyed) return
      page.isDestroyed = true
      questions.giveUp()
      destroyed.emit()
    },
    destroyed,
    fullScreenChanged: emitter<boolean>(),
    zoomChanged: emitter(),
    hungChanged: emitter<boolean>(),
    crashed: emitter(),
  }
  return page
}

/** What of a value arrives on the other side of a page's bridge. */
function carried<Value>(value: Value): Value {
  let arrived!: { value: Value }
  const receiver = createWire<{ value: Value }, object>({
    sendText: () => undefined,
    receive: message => (arrived = message),
    firstParcel: 0,
  })
  const sender = createWire<object, { value: Value }>({
    sendText: text => receiver.receiveText(text),
    receive: () => undefined,
    firstParcel: 0,
  })
  sender.setBytesRoad((parcel, bytes) => receiver.receiveBytes(parcel, bytes))
  sender.send({ value })
  return arrived.value
}

/** The answer of a user who leaves a box alone until what it says is over. */
export const GOES_BY_ITSELF = -1

function nextAnswer<Answer>(answers: Answer[], dialog: string | undefined): Answer {
  if (answers.length === 0) throw new Error(`the test expects no dialog "${dialog}"`)
  return answers.shift()!
}
