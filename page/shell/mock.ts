// A main process in the page itself: mock.html shows the page with it in a plain browser, and tests run against it. No build
// contains it.

import { AI_PROVIDERS, type Lang } from '../../common'
import type { ProjectSummary } from '../../main/projects/channels'
import type { KestroLoginEvent, KestroUser } from '../../main/service/channels'
import type { CloudSaveEvent } from '../../main/service/records/cloud-documents'
import type { RegistrySubjectUpdate } from '../../main/service/records/registry'
import type { RecentEntry, RecentPage, RecentQuery, TabInfo, Theme } from '../../main/shell/channels'
import type { HomeApi, ProjectApi, ServiceApi, TabsApi } from '../../bridge'

/**
 * Plays the main process with a handful of module variables that the bridge objects read and
 * replace when they are called. `mockMain` has to run first: it resets those variables and
 * installs the objects as globals, and `unmockMain` removes them. Changes to tabs, theme and
 * sign-in are passed on to the subscribed handlers, and the `tell` functions let a test or page
 * raise events that would otherwise come from outside. Much of the rest gives fixed answers and
 * remembers nothing.
 */
const HOUR_MS = 3_600_000
const NAMES = [
  'Share purchase agreement – draft 4.docx',
  'Power of attorney.docx',
  'Claim calculation.xlsx',
  'Statement of defence.pdf',
  'Hearing notes.md',
  'Board presentation.pptx',
  'Lease – Avenida da Liberdade 110.docx',
  'Exhibit list.csv',
  'Договор поставки № 14.docx',
  'Annex II to the framework agreement on the supply of medical equipment, as amended on 12 March.docx',
  'Old invoice.xls',
]
const FOLDERS = ['Nordwind v. Almeida', 'Corporate', 'Downloads', 'Família Sousa']

const USER: KestroUser = { id: 7, email: 'ana.sousa@firm.example' }

/**
 * These sets outlive `mockMain`, which does not empty them: a handler stays until the function
 * that `subscribe` returned is called.
 */
const listeners = {
  tabs: new Set<(tabs: TabInfo[]) => void>(),
  theme: new Set<(theme: Theme) => void>(),
  login: new Set<(event: KestroLoginEvent) => void>(),
  signedOut: new Set<() => void>(),
  notices: new Set<(payload: undefined) => void>(),
  saves: new Set<(save: CloudSaveEvent) => void>(),
  sent: new Set<(document: { localPath: string }) => void>(),
  subjects: new Set<(update: RegistrySubjectUpdate) => void>(),
}
/**
 * Replaced by new arrays, not edited in place, so a list already handed out does not change under
 * its reader. Projects hold only paths; the entries themselves live here.
 */
let files: RecentEntry[] = []
let projects: (ProjectSummary & { files: string[] })[] = []
let tabs: TabInfo[] = []
let theme: Theme = 'system'
let language: Lang = 'en'
let isSignedIn = false

/** Puts the bridge's objects on the global scope, with everything as at a first start. */
export function mockMain(fileCount: number): void {
  files = Array.from({ length: fileCount }, (_, index) => makeFile(index))
  // Deals the files out in turn: numbers 0, 3 and 6 go to the default project, 1 and 4 to the
  // second, 2 and 5 to the third. The count of 0 is a filler, as `listProjects` works out the real
  // one.
  projects = ['Default folder', 'Nordwind v. Almeida', 'Corporate'].map((name, index) => ({
    id: index === 0 ? 'default' : `p${index}`,
    name,
    files: files.filter((_, at) => at % 3 === index).map(file => file.path),
    fileCount: 0,
    isDefault: index === 0,
    createdAt: '',
    updatedAt: '',
    lastActiveAt: '',
  }))
  tabs = [{ id: 'home', kind: 'home', title: 'Home', closable: false, active: true }]
  theme = 'system'
  language = 'en'
  isSignedIn = false
  Object.assign(globalThis, objects())
}

export function unmockMain(): void {
  for (const name of Object.keys(objects())) Reflect.deleteProperty(globalThis, name)
}

/** As the main process tells when the user has saved the copy of a document of the service. */
export function tellSave(save: CloudSaveEvent): void {
  for (const listener of listeners.saves) listener(save)
}

/** As the main process tells when a new document has got there by itself. */
export function tellSent(localPath: string): void {
  for (const listener of listeners.sent) listener({ localPath })
}

/** How the checks of a subject go on. */
export function tellSubject(update: RegistrySubjectUpdate): void {
  for (const listener of listeners.subjects) listener(update)
}

/** As the item of the Help menu does. */
export function showNotices(): void {
  for (const listener of listeners.notices) listener(undefined)
}

/** What the main process tells about a sign-in. */
export function tellSignIn(event: KestroLoginEvent): void {
  // Set before the listeners run, so one that asks `authStatus` at once gets the new state. Events
  // of other phases do not sign the user out; that takes `logout` or a new `mockMain`.
  isSignedIn ||= event.phase === 'success'
  for (const listener of listeners.login) listener(event)
}

/**
 * Spreads each object into a fresh copy, so a test can overwrite one function on a global without
 * changing what the next `mockMain` installs. The copies still share the module's state.
 */
function objects() {
  return {
    ruVadaze: { ...home },
    ruVadazeProject: { ...projectStore },
    ruVadazeTabs: { ...tabBar },
    kestroAccount: { ...account },
    kestroServer: { ...server },
    kestroNotices: { ...notices },
    kestroDocs: { ...cloudDocuments },
    kestroProjects: { ...cloudProjects },
    kestroRegistry: { ...registry },
    kestroPlaybook: { ...playbooks },
    kestroScan: { ...scan },
    kestroDocumentDefaults: { ...documentDefaults },
  }
}

const home: Partial<HomeApi> = {
  recents: async asked => pageOf(files, asked),
  starred: async asked =>
    pageOf(
      files.filter(file => file.starred),
      asked,
    ),
  // Answers in the order of `files`, not of the paths asked for, and leaves out paths it does not
  // know.
  statPaths: async paths => files.filter(file => paths.includes(file.path)),
  toggleStar: async path => change(path, file => ({ ...file, starred: !file.starred })),
  openPath: async path => openTab('docs', path.split('/').at(-1)!),
  newDoc: async () => openTab('docs', 'Untitled'),
  newMarkdown: async () => openTab('markdown', 'Untitled'),
  browse: async () => openTab('pdf', 'Picked.pdf'),
  revealPath: async () => undefined,
  removeRecent: async paths => void (files = files.filter(file => !paths.includes(file.path))),
  deleteFiles: async paths => {
    files = files.filter(file => !paths.includes(file.path))
  },
  compareFiles: async () => openTab('docs', 'Compared'),
  duplicateFile: async path => {
    const original = files.find(file => file.path === path)!
    // The extension is optional in the pattern: "Old invoice.xls" becomes "Old invoice copy.xls",
    // and "Untitled" becomes "Untitled copy".
    const name = original.name.replace(/(\.\w+)?$/, ' copy$1')
    // Goes first with the present time, since the list runs from newest to oldest, and gets
    // another path because entries are looked up by it.
    files = [{ ...original, name, path: `${path}.copy`, starred: false, mtimeMs: Date.now() }, ...files]
  },
  renameFile: async (path, name) => {
    // A slash, backslash or colon is refused, so "a/b" fails and the file keeps its name.
    if (/[/\\:]/.test(name)) return { ok: false, error: 'The name contains characters that are not allowed.' }
    // Only the name changes. The path stays, so projects that list the file still find it.
    change(path, file => ({ ...file, name }))
    return { ok: true, path }
  },
  getLanguage: async () => language,
  setLanguage: async picked => {
    language = picked
  },
  getTheme: async () => theme,
  setTheme: async picked => {
    theme = picked
    for (const listener of listeners.theme) listener(picked)
  },
  onThemeChanged: handler => subscribe(listeners.theme, handler),
  getDefaultSaveDir: async () => '/home/ana/Documents',
  pickDefaultSaveDir: async () => '/home/ana/Documents/Tarvon',
  getAppVersion: async () => '0.1.0',
  getUpdateChannel: async () => 'beta',
  setUpdateChannel: async () => undefined,
  openBrandSite: async () => undefined,
  openSupportMail: async () => undefined,
  onSettingsWanted: () => () => undefined,
  // Tells nothing, but must still return a function, because `useVersion` calls it when it cleans
  // up.
  onFilesExamined: () => () => undefined,
  getAiSettings: async () => ({ provider: 'kestro', providers: {} }),
  setAiSettings: async () => undefined,
  getAiProviders: () => AI_PROVIDERS.slice(0, 1),
  testAiSettings: async () => ({ ok: true }),
}

const projectStore: Partial<ProjectApi> = {
  // Counts only paths that still have a file: a project with two paths, one of them deleted,
  // reports 1.
  listProjects: async () =>
    projects.map(project => ({ ...project, fileCount: files.filter(file => project.files.includes(file.path)).length })),
  listFiles: async id => projects.find(project => project.id === id)?.files ?? [],
  createProject: async name => {
    // Borrows the fields not named here, such as the dates, from the second project.
    const project = { ...projects[1]!, id: `p${Date.now()}`, name, files: [], isDefault: false }
    projects = [...projects, project]
    return project
  },
  renameProject: async (id, name) => void (projects = projects.map(project => (project.id === id ? { ...project, name } : project))),
  deleteProject: async id => void (projects = projects.filter(project => project.id !== id)),
  // Takes the path out of every project before adding it to the target, so it is in one at most,
  // and moving it to where it already is just puts it last.
  moveFile: async (path, id) => {
    projects = projects.map(project => ({
      ...project,
      files: [...project.files.filter(file => file !== path), ...(project.id === id ? [path] : [])],
    }))
  },
}

const account: ServiceApi<'kestroAccount'> = {
  authStatus: async () => (isSignedIn ? { loggedIn: true, user: USER } : { loggedIn: false }),
  // Only starts the sign-in: the code arrives as an event and the answer is still signed out.
  // Success comes later, through `reopenLoginUrl` or `tellSignIn`.
  login: async () => {
    tellSignIn({ phase: 'browser-opened', userCode: 'KX42-7QMP', verificationUri: 'https://app.tarvon.example/device', expiresInSec: 600 })
    return { loggedIn: false }
  },
  onLoginEvent: handler => subscribe(listeners.login, handler),
  cancelLogin: async () => undefined,
  /** Nobody sees the browser here: the second time the user approves. */
  reopenLoginUrl: async () => tellSignIn({ phase: 'success', user: USER }),
  logout: async () => {
    // Cleared before the listeners hear of it, so that asking for the status from one of them
    // gives signed out.
    isSignedIn = false
    for (const listener of listeners.signedOut) listener()
  },
  onSignedOut: handler => subscribe(listeners.signedOut, handler),
}

/** Nothing is kept there. */
const cloudDocuments: Partial<ServiceApi<'kestroDocs'>> = {
  list: async () => ({ documents: [], totalCount: 0, currentPage: 1, hasNextPage: false, syncedAt: Date.now() }),
  listCached: async () => null,
  onProgress: () => () => undefined,
  onSaveDetected: handler => subscribe(listeners.saves, handler),
  onSent: handler => subscribe(listeners.sent, handler),
}

const cloudProjects: Partial<ServiceApi<'kestroProjects'>> = {
  list: async () => ({ projects: [], hasMore: false, syncedAt: Date.now() }),
  listCached: async () => null,
  onUploadProgress: () => () => undefined,
}

/** Nobody has been checked yet. */
const registry: Partial<ServiceApi<'kestroRegistry'>> = {
  capabilities: async () => ({
    ok: true,
    value: { subjectKinds: ['organization'], searchByName: false, limits: { limit: 30, used: 0, available: true } },
  }),
  list: async () => ({ ok: true, value: { items: [], total: 0 } }),
  lookup: async () => ({ ok: true, value: { items: [], reason: null } }),
  sections: async () => ({ ok: true, value: [] }),
  watch: async () => undefined,
  unwatch: async () => undefined,
  onUpdate: handler => subscribe(listeners.subjects, handler),
}

const playbooks: Partial<ServiceApi<'kestroPlaybook'>> = {
  list: async () => ({ ok: true, value: [] }),
  tasks: async () => ({ ok: true, value: [] }),
}

/**
 * Echoes the mode without keeping it, so `get` goes on answering "auto".
 */
const scan: ServiceApi<'kestroScan'> = { get: async () => 'auto', set: async mode => mode }

const documentDefaults: ServiceApi<'kestroDocumentDefaults'> = {
  get: async () => null,
  set: async () => true,
  onChanged: () => () => undefined,
}

const notices: typeof kestroNotices = {
  summary: async () => ({
    packages: 114,
    fonts: 2,
    licenses: [
      { license: 'MIT', count: 92 },
      { license: 'Apache-2.0', count: 6 },
      { license: 'other', count: 16 },
    ],
    components: { node: { version: '20.20.2', license: 'MIT' }, react: { version: '19.3.1', license: 'MIT' } },
  }),
  openFullList: async () => true,
  openTerms: async () => undefined,
  onShow: handler => subscribe(listeners.notices, handler),
}

const server: ServiceApi<'kestroServer'> = {
  get: async () => 'https://app.tarvon.example',
  // An empty address is answered with the default one. Nothing is stored, so `get` does not
  // change.
  set: async address => address || 'https://app.tarvon.example',
  test: async address => address.includes('.example'),
}

const tabBar: TabsApi = {
  list: async () => tabs,
  activate: async id => setTabs(tabs.map(tab => ({ ...tab, active: tab.id === id }))),
  close: async id => {
    const rest = tabs.filter(tab => tab.id !== id)
    // If the closed tab was the active one, the last of the rest takes over: with home, a and b,
    // closing an active a activates b. Closing another tab leaves the active one as it is.
    setTabs(rest.some(tab => tab.active) ? rest : rest.map((tab, index) => ({ ...tab, active: index === rest.length - 1 })))
  },
  // `toIndex` counts in the row without the moved tab: from home, a, b, moving home to 2 gives a,
  // b, home.
  reorder: async (id, toIndex) =>
    setTabs(
      tabs
        .filter(tab => tab.id !== id)
        .toSpliced(
          toIndex,
          0,
          tabs.find(tab => tab.id === id)!,
        ),
    ),
  showMenu: async () => undefined,
  showNewMenu: async () => openTab('docs', 'Untitled'),
  onChanged: handler => subscribe(listeners.tabs, handler),
  notifyChromePressed: () => undefined,
  onChromePressed: () => () => undefined,
}

function makeFile(index: number): RecentEntry {
  const original = NAMES[index % NAMES.length]!
  // The first round uses the names as they are; later ones add the index to keep paths apart.
  // Index 12 takes the second name and becomes "Power of attorney 12.docx".
  const name = index < NAMES.length ? original : original.replace(/(\.\w+)$/, ` ${index}$1`)
  return {
    path: `/home/ana/${FOLDERS[index % FOLDERS.length]}/${name}`,
    name,
    ext: name.split('.').at(-1)!,
    mtimeMs: Date.now() - index * 7 * HOUR_MS,
    sizeBytes: 4_000 + index ** 5 * 90,
    starred: index % 5 === 1,
  }
}

/**
 * `total` counts what matches the extension, over all pages, and `totalAll` ignores the filter. Of
 * 60 matching files, offset 50 with the usual limit gives the last 10 entries and a total of 60.
 */
function pageOf(all: readonly RecentEntry[], { offset = 0, limit = 50, ext }: RecentQuery = {}): RecentPage {
  const matching = all.filter(file => !ext || file.ext === ext)
  return { entries: matching.slice(offset, offset + limit), total: matching.length, totalAll: all.length }
}

/**
 * A path that is not listed changes nothing, and no error is raised.
 */
function change(path: string, edit: (file: RecentEntry) => RecentEntry): void {
  files = files.map(file => (file.path === path ? edit(file) : file))
}

function openTab(kind: TabInfo['kind'], title: string): void {
  setTabs([...tabs.map(tab => ({ ...tab, active: false })), { id: `t${Date.now()}`, kind, title, closable: true, active: true }])
}

/**
 * Tab changes made through the bridge go through here, so that the listeners hear of each.
 * `mockMain` sets the first tab directly and tells nobody.
 */
function setTabs(next: TabInfo[]): void {
  tabs = next
  for (const listener of listeners.tabs) listener(tabs)
}

/**
 * A set holds the same handler once, so subscribing it twice still means one call per event, and
 * the first unsubscribing ends both.
 */
function subscribe<Handler>(to: Set<Handler>, handler: Handler): () => void {
  to.add(handler)
  return () => void to.delete(handler)
}
