// Who gets the next key. All that is known of it is one record: where the user has gone, press by press, and the keys that wait for him there.
//
// A key belongs to where he was going when he pressed it, whoever has heard it, and however late that is told: the documents of a window run
// in processes of their own, each as busy as it is.

import type { EarlyKey } from '../presses/press'

/** A document counts the time from its own start, which may not be known yet when it tells of a press. */
export interface Press {
  readonly at: number
  readonly heardBy: { readonly startMs: number }
}

export interface KeptKey extends Press {
  readonly key: EarlyKey
}

/** What is to be known of a page. */
export interface KeyPage {
  readonly isDestroyed: boolean
  /** `takesKeys`: the document is there. */
  readonly keyboard: { readonly takesKeys: boolean }
}

/** With a press the user has gone into a page, or to what a command is going to open. All that he presses next is for that. */
export interface Visit<Page extends KeyPage = KeyPage> {
  readonly id: number
  readonly since: Press
  /** Nothing has come of the command: what was pressed until then is for nobody. */
  readonly until?: Press
  /** Missing while the command has opened nothing. */
  readonly page?: Page
  /** Where the command was given, or is carried out. Missing for menus and dialogs of the window, and for what comes from outside. */
  readonly from?: Page
  /** A document has told of the command, and nobody carries it out yet. */
  readonly isAnnounced?: boolean
  /** A dialog of the window has come. */
  readonly hasAsked?: boolean
  /** The command is over with its dialog, however long the work goes on. */
  readonly onlyAsks?: boolean
}

export interface Keyboard<Page extends KeyPage = KeyPage> {
  /** In the order of their presses. There is always one. */
  readonly visits: readonly Visit<Page>[]
  readonly keys: readonly KeptKey[]
}

export type News<Page extends KeyPage = KeyPage> =
  | { readonly kind: 'key'; readonly key: KeptKey }
  | { readonly kind: 'goes'; readonly visit: Visit<Page> }
  | { readonly kind: 'begins'; readonly id: number; readonly from?: Page }
  | { readonly kind: 'asks'; readonly id: number }
  | { readonly kind: 'opens'; readonly id: number; readonly page: Page }
  /** `isUnknown`: nobody carries it out. */
  | { readonly kind: 'ends'; readonly id: number; readonly at: Press; readonly isUnknown?: boolean }
  /** A page can take keys now, has the keyboard, or is gone. */
  | { readonly kind: 'changes' }

export type Order<Page extends KeyPage = KeyPage> =
  /** The page gets what waits for it. `isDue`: and the keyboard in any case, since the user goes on there. */
  | { readonly do: 'give'; readonly page: Page; readonly isDue: boolean }
  /** The frame document takes the keyboard and keeps what is pressed. */
  | { readonly do: 'keep' }
  /** The dialog gets what was typed for it before it came. */
  | { readonly do: 'fill' }

/** What is known after a piece of news, and what is to be done then. */
export function hear<Page extends KeyPage>(before: Keyboard<Page>, news: News<Page>): { keyboard: Keyboard<Page>; orders: Order<Page>[] } {
  const keyboard = afterNews(before, news)
  const was = placeOf(before)
  const place = placeOf(keyboard)
  const isNew = place.id !== was.id || place.page !== was.page
  if (place.page?.keyboard.takesKeys) return { keyboard, orders: [{ do: 'give', page: place.page, isDue: isNew && news.kind === 'ends' }] }
  if (place.hasAsked && !place.page) return { keyboard, orders: [{ do: 'fill' }] }
  return { keyboard, orders: isNew ? [{ do: 'keep' }] : [] }
}

/** Where the user is, or is going. */
export function placeOf<Page extends KeyPage>({ visits }: Keyboard<Page>): Visit<Page> {
  return visits.findLast(({ page, until }) => !until && !page?.isDestroyed) ?? visits.at(-1)!
}

/** In the order of their press. */
export function keysFor<Page extends KeyPage>(keyboard: Keyboard<Page>, isMeant: (visit: Visit<Page>) => boolean): KeptKey[] {
  return keyboard.keys.filter(key => isMeant(visitOf(keyboard, key))).sort((one, other) => timeOf(one) - timeOf(other))
}

export function without<Page extends KeyPage>(keyboard: Keyboard<Page>, keys: readonly KeptKey[]): Keyboard<Page> {
  return { ...keyboard, keys: keyboard.keys.filter(({ key }) => !keys.some(one => one.key === key)) }
}

/** All documents have told of their keys. Where none waits, it does not matter any more that the user was there before. */
export function settled<Page extends KeyPage>(keyboard: Keyboard<Page>): Keyboard<Page> {
  const keys = keyboard.keys.filter(key => !visitOf(keyboard, key).until)
  const visits = keyboard.visits.filter(({ until }) => !until)
  const wanted = new Set(keys.map(key => visitOf(keyboard, key)))
  const last = visits.findLastIndex(({ page }) => page?.isDestroyed === false)
  return { keys, visits: visits.filter((visit, at) => at >= last || wanted.has(visit) || !visit.page) }
}

function visitOf<Page extends KeyPage>({ visits }: Keyboard<Page>, press: Press): Visit<Page> {
  const at = timeOf(press)
  return visits.findLast(({ since, until }) => timeOf(since) <= at && (!until || at <= timeOf(until))) ?? visits[0]!
}

function afterNews<Page extends KeyPage>(keyboard: Keyboard<Page>, news: News<Page>): Keyboard<Page> {
  if (news.kind === 'key') return { ...keyboard, keys: withKey(keyboard.keys, news.key) }
  if (news.kind === 'goes') return withVisit(keyboard, news.visit)
  if (news.kind === 'begins') return change(keyboard, news.id, { isAnnounced: false, from: news.from })
  if (news.kind === 'asks') return change(keyboard, news.id, { hasAsked: true })
  // Of several pages the last one is in sight.
  if (news.kind === 'opens') return change(keyboard, news.id, { page: news.page })
  if (news.kind === 'ends') return ended(keyboard, news)
  return keyboard
}

function withKey(keys: readonly KeptKey[], kept: KeptKey): readonly KeptKey[] {
  // A document tells of keys in their order. When an accent was pressed it may not know, only when the browser has written it.
  const inOrder = keys.map(key => (key.heardBy === kept.heardBy && key.at > kept.at ? { ...key, at: kept.at } : key))
  return [...inOrder, kept]
}

function withVisit<Page extends KeyPage>(keyboard: Keyboard<Page>, visit: Visit<Page>): Keyboard<Page> {
  const { visits } = keyboard
  const at = visits.findLastIndex(({ since }) => timeOf(since) <= timeOf(visit.since))
  return { ...keyboard, visits: visits.toSpliced(at + 1, 0, visit) }
}

/** If nothing has come, the user goes on where he was. What he has typed since a dialog is for that, and else for nobody. */
function ended<Page extends KeyPage>(keyboard: Keyboard<Page>, { id, at, isUnknown }: News<Page> & { kind: 'ends' }): Keyboard<Page> {
  const { visits } = keyboard
  const index = visits.findIndex(visit => visit.id === id)
  const visit = visits[index]
  if (!visit || visit.page || visit.until) return keyboard
  if (!isUnknown && !visit.hasAsked) {
    const next = visits[index + 1]?.since
    return change(keyboard, id, { until: next && timeOf(next) < timeOf(at) ? next : at })
  }
  const left = { ...keyboard, visits: visits.toSpliced(index, 1) }
  const before = visits.findLast(({ until }, place) => place < index && !until)
  return before && !before.page ? change(left, before.id, { hasAsked: true }) : left
}

function change<Page extends KeyPage>(keyboard: Keyboard<Page>, id: number, facts: Partial<Visit<Page>>): Keyboard<Page> {
  return { ...keyboard, visits: keyboard.visits.map(visit => (visit.id === id ? { ...visit, ...facts } : visit)) }
}

export function later(one: Press, other: Press | undefined): Press {
  return other && timeOf(other) > timeOf(one) ? other : one
}

/** Before any other press. */
export function justAfter<Known extends Press | undefined>(press: Known): Known {
  return press && { ...press, at: press.at + 0.001 }
}

export function timeOf({ at, heardBy }: Press): number {
  return heardBy.startMs + at
}
