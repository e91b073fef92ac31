/*
 * Puts whole decks through opening, editing, saving, closing and coming back after a crash, by way
 * of the requests that pages make. Each test has a desk of its own, whose dialogs take their
 * answers from `desk.runtime.answers` in the order they were queued and leave what they asked in
 * `desk.runtime.shown`. The outcome is looked at in three places: `shown` draws a slide of the
 * live deck, `tab.deck()` is what the page has been told, and `saved` reads the file on disk.
 * Pages are told a moment after the deck has changed, so `tab.deck()` is often polled.
 */
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pptxBytes, shapeXml } from '../../../test/fakes/pptx'
import { openSlidesDesk, type SlidesDesk, type SlidesTab } from '../../../test/fakes/slides-desk'
import type { FakePage } from '../../../test/fakes/runtime'
import { tFiles } from '../shared'
import { DOCUMENT } from '../shared/channels'
import { openPptx } from '../../pptx'
import { DeckThread } from '../../slides/deck'
import type { ShapeNode } from '../../slides/render/channels'
import { SLIDES } from './channels'

let desk: SlidesDesk
beforeEach(async () => void (desk = await openSlidesDesk()))
afterEach(async () => {
  // Real timers come back first: a test that fails while they are faked would otherwise hand them
  // on to the disposal, and to the next test.
  vi.useRealTimers()
  vi.restoreAllMocks()
  await desk.dispose()
})

/**
 * In EMU, of which 9525 make a pixel at 96 dpi: the box stands at 100, 100 and is 500 by 100
 * pixels large.
 */
const PLACE = '<a:xfrm><a:off x="952500" y="952500"/><a:ext cx="4762500" cy="952500"/></a:xfrm><a:prstGeom prst="rect"/>'
/**
 * The shape's id 2 is what edits address as `e_2`.
 */
const box = shapeXml({ id: 2, spPr: PLACE, text: '<a:p><a:r><a:t>Offer</a:t></a:r></a:p>' })

/**
 * All slides carry the same box, so an untouched deck of two reads "Offer, Offer" in `saved`, and
 * any other word in there comes from the test.
 */
async function deckFile(name = 'pitch.pptx', slides = 2): Promise<string> {
  return desk.file(name, await pptxBytes({ slides: Array.from({ length: slides }, () => box) }))
}

/**
 * Comes back when the host has answered. Tests that look at the answer itself use `desk.openTab`
 * and ask on their own.
 */
async function openDeck(path?: string): Promise<SlidesTab> {
  const tab = await desk.openTab(path)
  await tab.ask('openDeck')
  return tab
}

/**
 * Replaces all the text of the box by one paragraph with a single run, which keeps `shown` and
 * `saved` easy to compare.
 */
const write = (text: string, slide = 's_1') => ({ op: 'setText', target: { slide, el: 'e_2' }, paragraphs: [{ runs: [{ text }] }] })

/**
 * Asks for a new drawing, so it needs no polling after an edit. Only the first node is read: on a
 * slide with shapes from its master that is the master's, not the box.
 */
async function shown(tab: SlidesTab, slide = 's_1'): Promise<string> {
  return ((await tab.draw(slide)).nodes[0] as ShapeNode).text!.lines.map(({ runs }) => runs.map(({ text }) => text).join('')).join('\n')
}

/**
 * Opens the file anew and takes the first text of each slide from its XML, so nothing that the
 * live deck still holds can pass for saved.
 */
async function saved(path: string): Promise<string> {
  const { deck } = await openPptx(readFileSync(path))
  return deck.slides.map(({ originalXml }) => /<a:t>(.*?)<\/a:t>/.exec(originalXml)?.[1]).join(', ')
}

// Both tabs open at once, so the second has to join the opening that is under way. If each read
// the file for itself, there would be two decks, and the edit of one would not show in the other.
test('two pages on one file share its deck: what one does the other sees, undoes and saves', async () => {
  const path = await deckFile()
  const [one, other] = await Promise.all([openDeck(path), openDeck(join(dirname(path), '.', 'x', '..', 'pitch.pptx'))])
  await one.edit(write('Settled'))
  expect(await shown(other)).toBe('Settled')
  await expect.poll(() => other.deck()).toMatchObject({ canUndo: true, isUnsaved: true })
  expect(other.deck()).toEqual(one.deck())
  expect(await other.ask('undo')).toBe(true)
  // There was one edit, so the second undo finds nothing, although it was the other page that made
  // the edit.
  expect([await shown(one), await other.ask('undo')]).toEqual(['Offer', false])
  // Undone, but not unsaved: the deck is back in the state that its file holds.
  await expect.poll(() => one.deck()).toMatchObject({ canRedo: true, isUnsaved: false })
  await one.ask('redo')
  expect(await other.ask('save')).toEqual({ ok: true, path })
  expect(await saved(path)).toBe('Settled, Offer')
})

// Nothing is polled here, on purpose. `DeckSession.change` holds its answer back until the pages
// have been told, so the count must be right as soon as the request returns: 3 after the new
// slide, 2 after undo, 3 after redo.
test('a page knows the new deck once it hears that its change is done', async () => {
  const tab = await openDeck(await deckFile())
  const known = (): number | undefined => tab.deck()?.slides.length
  await tab.edit({ op: 'addBlankSlide', target: { slide: 's_1' } })
  expect(known()).toBe(3)
  await tab.ask('undo')
  expect(known()).toBe(2)
  await tab.ask('redo')
  expect(known()).toBe(3)
})

test('every page knows the colours of the theme, also after another has changed or undone it', async () => {
  const path = await deckFile()
  const [one, other] = await Promise.all([openDeck(path), openDeck(path)])
  // A page that asks again gets its present deck described, which serves here to note the colours
  // before the change.
  const { themeColours } = (await other.ask('openDeck'))!
  await one.edit({ op: 'applyTheme', name: 'New', colors: { accent1: '#112233' } })
  await expect.poll(() => other.deck()?.themeColours).toContain('#112233')
  await one.ask('undo')
  await expect.poll(() => other.deck()?.themeColours).toEqual(themeColours)

  const fresh = await openDeck()
  const [bundle] = await fresh.ask('copySlides', [(await fresh.ask('openDeck'))!.slides[0]!.id])
  // With the mode `source` the slide brings its own theme along. It lands in third place, and it
  // alone lists colours; the two before it follow the deck's theme and have `undefined`.
  await one.edit({ op: 'pasteSlide', afterIndex: 1, bundle, mode: 'source' })
  const own = (await fresh.ask('openDeck'))!.themeColours
  await expect.poll(() => one.deck()?.slides.map(slide => slide.themeColours)).toEqual([undefined, undefined, own])
})

test('what another program has written into the file is replaced only if the user wants it', async () => {
  const path = await deckFile()
  const tab = await openDeck(path)
  await tab.edit(write('Settled'))
  // One slide instead of two, so that "Offer" on its own proves that the other program's file is
  // still there.
  writeFileSync(path, await pptxBytes({ slides: [box] }))
  // The first answer leaves the file to the other program, which makes the save answer false
  // without an error. The second replaces it.
  desk.runtime.answers.message.push(1, 0)
  expect(await tab.ask('save')).toEqual({ ok: false })
  expect(await saved(path)).toBe('Offer')
  expect(await tab.ask('save')).toEqual({ ok: true, path })
  expect(await saved(path)).toBe('Settled, Offer')
  // Its own saves need no question.
  await tab.edit(write('Signed'))
  expect(await tab.ask('save')).toEqual({ ok: true, path })
})

test('only slides that look different have another version, and are drawn again', async () => {
  const tab = await openDeck(await deckFile('pitch.pptx', 3))
  const versions = (): number[] => tab.deck()!.slides.map(({ version }) => version)
  await tab.edit(write('One'))
  // The versions are noted only when the page has heard of the first edit. Otherwise the new
  // version of `s_1` could still arrive and look like the work of the second.
  await expect.poll(() => tab.deck()?.canUndo).toBe(true)
  const before = versions()
  await tab.edit(write('Two', 's_2'), { op: 'setNotes', target: { slide: 's_3' }, text: 'Slowly' })
  await expect.poll(() => versions()).not.toEqual(before)
  // The text of `s_2` changed, so it has a new version. `s_3` got notes, which no drawing shows,
  // and keeps its own like `s_1`.
  expect(versions().map((version, index) => version === before[index])).toEqual([true, false, true])
  expect([await shown(tab), await shown(tab, 's_2')]).toEqual(['One', 'Two'])
  expect(await tab.ask('readNotes', ['s_3'])).toEqual(['Slowly'])
})

test('what no drawing shows is a change of the deck as well, until it is undone', async () => {
  const tab = await openDeck(await deckFile())
  await tab.edit(write('One'))
  await expect.poll(() => tab.deck()?.canUndo).toBe(true)
  const { slides, state } = tab.deck()!
  await tab.edit({ op: 'setNotes', target: { slide: 's_1' }, text: 'Slowly' })
  await expect.poll(() => tab.deck()!.state).not.toBe(state)
  // The slides with their versions are the same, so nothing is drawn again, and only `state` tells
  // of the change.
  expect(tab.deck()!.slides).toEqual(slides)
  await tab.ask('undo')
  // Undo brings back the very number from before, not a new one. Whether a deck is unsaved rests
  // on that, since the session compares this number with the one of the last save.
  await expect.poll(() => tab.deck()!.state).toBe(state)
})

test('edits of one step are undone together, and a step can be taken back after others', async () => {
  const tab = await openDeck(await deckFile())
  // Three edits under one step name make a single entry in the history.
  for (const text of ['O', 'Of', 'Off']) await tab.ask('edit', { ops: [write(text)], step: 'typing' })
  await tab.edit(write('Terms', 's_2'))
  // Only as the last one.
  expect(await tab.ask('undo', 'typing')).toBe(false)
  // Goes back to before the typing, and takes the later edit of `s_2` along.
  expect(await tab.ask('undoStep', 'typing')).toBe(true)
  expect([await shown(tab), await shown(tab, 's_2')]).toEqual(['Offer', 'Offer'])
  const texts: string[] = []
  while (await tab.ask('undo')) texts.push(`${await shown(tab)} ${await shown(tab, 's_2')}`)
  // Taking back a step is itself an entry that can be undone: the first undo returns to "Off
  // Terms", the second drops "Terms", the third all the typing at once. "O" and "Of" never turn
  // up.
  expect(texts).toEqual(['Off Terms', 'Off Offer', 'Offer Offer'])
})

test('an edit that fails changes nothing, and says why', async () => {
  const tab = await openDeck(await deckFile())
  // The first edit could be made, the second names a slide that does not exist. Both are dropped,
  // the failure carries the place of its edit in `ops`, and the history gets no entry.
  const { applied, failures } = await tab.ask('edit', { ops: [write('New'), write('None', 's_9')] })
  expect([applied, failures?.map(({ index }) => index)]).toEqual([false, [1]])
  expect([await shown(tab), await tab.ask('undo')]).toEqual(['Offer', false])
})

test('unsaved is what the file does not say: undoing past a save counts, undoing back to it does not', async () => {
  const path = await deckFile()
  const tab = await openDeck(path)
  const isUnsaved = async (): Promise<boolean> => {
    // The session tells its pages in a `setImmediate`. One that is queued later runs after it, so
    // the page is up to date by then.
    await new Promise(setImmediate)
    return tab.deck()!.isUnsaved
  }
  await tab.edit({ op: 'deleteSlide', target: { slide: 's_2' } })
  expect(await isUnsaved()).toBe(true)
  await tab.ask('save')
  expect([await isUnsaved(), await saved(path)]).toEqual([false, 'Offer'])
  await tab.ask('undo')
  expect(await isUnsaved()).toBe(true)
  // Redo returns to the state that was saved, with one slide, so the file says all of it again.
  await tab.ask('redo')
  expect(await isUnsaved()).toBe(false)
})

test('of two pages on a deck that close together, one asks', async () => {
  const path = await deckFile()
  const [one, other] = [await openDeck(path), await openDeck(path)]
  await one.edit(write('Mine'))
  await desk.shell.closeTab(one.id)
  // No question yet: the deck lives on in the other page, which counts as keeping the work.
  expect(desk.runtime.shown.message).toEqual([])
  const third = await openDeck(path)
  const [save, cancel] = [0, 2]
  // Of the two pages the first may go because the second stays. From then on it no longer counts
  // as keeping the work, so the second has to ask. Cancelling takes the leave back from both, and
  // the next attempt asks once more.
  desk.runtime.answers.message.push(cancel)
  expect(await desk.shell.askBeforeClosing()).toBe(false)
  desk.runtime.answers.message.push(save)
  expect(await desk.shell.askBeforeClosing()).toBe(true)
  // Two questions in all, one for each attempt and not one for each page.
  expect([await saved(path), desk.runtime.shown.message.length]).toEqual(['Mine, Offer', 2])
  expect(other.page.isDestroyed || third.page.isDestroyed).toBe(false)
})

test('a deck that saves by itself closes without a question, unless that fails', async () => {
  const path = await deckFile()
  // The failing round comes first: its changes are discarded, so the file still reads "Offer,
  // Offer" when the second round opens it.
  for (const isSaved of [false, true]) {
    const tab = await openDeck(path)
    // Told after the opening, since `openDeck` resets what the page had said about saving by
    // itself.
    desk.runtime.tell(tab.page, SLIDES.messages.reportAutosave, true)
    await tab.edit(write('Mine'))
    if (!isSaved) tab.page.answers.set(DOCUMENT.questions.saveToClose, () => false)
    const discard = 1
    // Replaces the whole queue, so that no answer is left over from the round before. In the
    // second round nobody asks for it.
    desk.runtime.answers.message.splice(0, Infinity, discard)
    await desk.shell.closeTab(tab.id)
    // `splice(0)` counts the questions and empties the list, so each round counts only its own.
    expect([desk.runtime.shown.message.splice(0).length, await saved(path)]).toEqual(isSaved ? [0, 'Mine, Offer'] : [1, 'Offer, Offer'])
  }
})

test('a deck is shown in a window of its own too, which asks about work that nobody else keeps', async () => {
  const path = await deckFile()
  const tab = await openDeck(path)
  // Looked up anew on each call, as the menu may be built again while the test polls.
  const newWindow = () => desk.runtime.applicationMenu[0]?.items?.find(({ label }) => label === 'Open in New Window')
  await expect.poll(newWindow).toBeDefined()
  newWindow()!.run!(tab.page.window)
  await expect.poll(() => desk.runtime.windows.all()).toHaveLength(2)
  const window = desk.runtime.windows.all()[1]!
  const { page } = window
  // The new window has no `SlidesTab`, so its page asks the runtime directly.
  const ask = (name: 'openDeck' | 'undo'): Promise<unknown> => desk.runtime.ask(page, SLIDES.requests[name])
  await ask('openDeck')
  const setTitle = vi.spyOn(window, 'setTitle')
  desk.runtime.answers.save.push(desk.path('moved.pptx'))
  await tab.ask('saveAs')
  // Windows of the deck's own bear the name of its file, and must follow when "Save As" moves it.
  await expect.poll(() => setTitle).toHaveBeenLastCalledWith('moved.pptx')
  await tab.edit(write('Mine'))
  // The window takes back what the tab did: they share one history. The same edit is then made
  // again, so that there is work to ask about.
  expect(await ask('undo')).toBe(true)
  await tab.edit(write('Mine'))
  await desk.shell.closeTab(tab.id)
  expect(desk.runtime.shown.message).toEqual([])
  const [discard, cancel] = [1, 2]
  desk.runtime.answers.message.push(cancel, discard)
  // With the tab gone, this is the last page of the deck, and it asks. The first answer keeps the
  // window, the second lets it go without saving.
  await window.close()
  expect([desk.runtime.shown.message.length, page.isDestroyed]).toEqual([1, false])
  await window.close()
  expect([desk.runtime.shown.message.length, page.isDestroyed]).toEqual([2, true])
})

test('a save that would lose words leaves the file as it was, and the work in its recovery copy', async () => {
  const path = await deckFile()
  const tab = await openDeck(path)
  await tab.edit(write('Settled'))
  const sound = readFileSync(path)
  vi.spyOn(console, 'error').mockReturnValue()
  const flaw = { code: 'incomplete', message: 'slide1.xml has other words' } as const
  // Two ways to be spoilt: bytes that open well but are reported to lack words, and bytes cut off
  // after 900, with no report, which only reading them back can find.
  for (const spoilt of [{ bytes: sound, flaw }, { bytes: sound.subarray(0, 900) }]) {
    // Only the next file is spoilt. The thread makes real ones again after that, so the last save
    // shows that the deck itself came through unharmed.
    vi.spyOn(DeckThread.prototype, 'makeFile').mockResolvedValueOnce({ state: 1, ...spoilt })
    expect(await tab.ask('save')).toEqual({ ok: false, error: tFiles('errUnsound') })
    expect(readFileSync(path).equals(sound)).toBe(true)
  }
  expect(await tab.ask('save')).toEqual({ ok: true, path })
  expect(await saved(path)).toBe('Settled, Offer')
})

test('a deck is saved over what is left of its file, and what was malformed in it stays so', async () => {
  // The `br` is never closed, so this part was no well-formed XML before the deck was opened. That
  // must not stop a save.
  const malformed = await pptxBytes({ slides: [box], parts: { 'ppt/drawings/vmlDrawing1.vml': '<xml><br></xml>' } })
  const path = desk.file('old.pptx', malformed)
  const tab = await openDeck(path)
  // First the file is cut short, then it is gone altogether. The second round starts from the
  // sound file that the first has saved.
  for (const [text, rest] of [
    ['Settled', malformed.subarray(0, 900)],
    ['Paid', undefined],
  ] as const) {
    await tab.edit(write(text))
    if (rest) writeFileSync(path, rest)
    else rmSync(path)
    desk.runtime.answers.message.splice(0, Infinity, 0)
    expect(await tab.ask('save')).toEqual({ ok: true, path })
    expect(await saved(path)).toBe(text)
  }
})

test('after a crash unsaved work is offered, and only the button that says so discards it', async () => {
  const path = await deckFile()
  const tab = await openDeck(path)
  await tab.edit(write('Kept'))
  // Writes the recovery copy now, instead of waiting for the timer.
  expect(await tab.ask('keepUnsaved')).toBe(true)
  const [restore, discard, closed] = [0, 1, 2]
  // The order matters. Closing the question shows the file but must keep the copy, or the next
  // round would have nothing to restore. Restoring must not use it up either, as the last round is
  // asked about it again. Only discarding ends it.
  for (const [answer, text, state] of [
    [closed, 'Offer', { isUnsaved: false }],
    [restore, 'Kept', { isUnsaved: true, isRestored: true }],
    [discard, 'Offer', { isUnsaved: false }],
  ] as const) {
    await desk.restart()
    desk.runtime.answers.message.push(answer)
    const again = await desk.openTab(path)
    expect(await again.ask('openDeck'), String(answer)).toMatchObject(state)
    expect(await shown(again)).toBe(text)
  }
  // The folder is looked at last, when the answer that discards has been given.
  expect(desk.kept('slides-autosave')).toEqual([])
})

test('a page that hangs before it hears of its last change leaves that for the next opening', async () => {
  const path = await deckFile()
  const tab = await openDeck(path)
  // The page says that nothing is unsaved, and after the edit it answers no more. The host must
  // not take it at its word, but ask the deck.
  desk.runtime.tell(tab.page, DOCUMENT.messages.reportUnsaved, false)
  await tab.edit(write('Mine'))
  tab.page.answers.set(DOCUMENT.questions.unsavedWork, () => new Promise(() => undefined))
  const [closeAnyway, restore] = [0, 0]
  desk.runtime.answers.message.push(closeAnyway)
  // Only these two are faked. The session tells its pages by `setImmediate`, and that has to go on
  // by itself.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const closing = desk.shell.closeTab(tab.id)
  // Six seconds in three steps, so that a wait which begins when an earlier one has ended runs out
  // too.
  for (let patience = 0; patience < 3; patience++) await vi.advanceTimersByTimeAsync(2_000)
  vi.useRealTimers()
  await closing
  await desk.restart()
  desk.runtime.answers.message.push(restore)
  expect(await shown(await openDeck(path))).toBe('Mine')
})

test('a save that fails leaves the file and the unsaved deck', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const path = await deckFile()
  const tab = await openDeck(path)
  await tab.edit(write('New'))
  rmSync(path)
  // Without its folder the file cannot be written anew, which a missing file alone would allow.
  rmSync(dirname(path), { recursive: true })
  expect(await tab.ask('save')).toEqual({ ok: false, error: expect.stringContaining('folder') as string })
  // The deck must still take edits after the failure, and go on counting as unsaved.
  await tab.edit(write('Newer'))
  await expect.poll(() => tab.deck()?.isUnsaved).toBe(true)
  expect(existsSync(path)).toBe(false)
})

test('a blank deck is named after its first words, once', async () => {
  await desk.shell.documents.create('slides')
  const [blank] = desk.shell.window!.views()
  const tab = desk.tabOf(blank!)
  const { path, slides } = (await tab.ask('openDeck'))!
  // The slash cannot stand in a file name, and a space takes its place.
  await tab.edit({
    op: 'addElement',
    target: { slide: slides[0]!.id },
    kind: 'textbox',
    offset: { x: 0, y: 0, cx: 5e6, cy: 1e6 },
    paragraphs: [{ runs: [{ text: 'Three ways/to settle' }] }],
  })
  const named = await tab.ask('save')
  // The answer bears the new name already, since the path is read after the renaming. The old file
  // has moved and is no longer there.
  expect(named).toEqual({ ok: true, path: join(dirname(path!), 'Three ways to settle.pptx') })
  expect(existsSync(path!)).toBe(false)
  // Whether or not this edit goes through, the next save has to keep the name: a deck that has
  // been named is no longer among the untitled ones.
  await tab.edit({ op: 'deleteSlide', target: { slide: slides[0]!.id } }).catch(() => undefined)
  expect(await tab.ask('save')).toEqual(named)
})

test('files of old programs, with a password or damaged ones are refused in words', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const compound = Buffer.from('d0cf11e0a1b11ae1', 'hex')
  for (const [bytes, message] of [
    [compound, 'Cannot open legacy .ppt'],
    [Buffer.concat([compound, Buffer.from('EncryptedPackage', 'utf16le')]), 'Cannot open password-protected file'],
    [Buffer.from('no deck'), '“a.pptx” is damaged and cannot be opened'],
  ] as const) {
    writeFileSync(desk.path('a.pptx'), bytes)
    desk.runtime.answers.message.push(0)
    expect(await (await desk.openTab(desk.path('a.pptx'))).ask('openDeck')).toBe(null)
    expect(desk.runtime.shown.message.at(-1)?.message).toBe(message)
    // Its tab closes: there is nothing to see.
    await expect.poll(() => desk.shell.tabs().filter(({ title }) => title === 'a.pptx')).toEqual([])
  }
})

test('a page reads the text that a slide does not show, and copies elements and slides into another deck', async () => {
  const [one, other] = [await openDeck(await deckFile()), await openDeck(await deckFile('other.pptx', 1))]
  await one.edit(write('Offer  '))
  const offer = [{ runs: [{ text: 'Offer  ' }] }]
  expect(await one.ask('readText', { slide: 's_1', el: 'e_2' })).toMatchObject(offer)
  // A missing element gives null in its own place, so that the answers keep the order of the
  // questions.
  expect(
    await one.ask(
      'readTexts',
      ['e_9', 'e_2'].map(el => ({ slide: 's_1', el })),
    ),
  ).toMatchObject([null, offer])
  const items = await one.ask('copyElements', 's_1', ['e_2'])
  await other.edit({ op: 'pasteElements', target: { slide: 's_1' }, items, dx: 0, dy: 0 })
  expect((await other.draw('s_1')).nodes).toHaveLength(2)
  const [bundle] = await one.ask('copySlides', ['s_1'])
  await other.edit({ op: 'pasteSlide', afterIndex: 0, bundle, mode: 'source' })
  // The copy is drawn without the two spaces at the end, which `readText` above does give back.
  expect(await shown(other, 's_2')).toBe('Offer')
})

test('masters are edited like slides, at any time: all that follow them change, and undo takes it back', async () => {
  const name = shapeXml({ id: 7, spPr: PLACE, text: '<a:p><a:r><a:t>Tarvon</a:t></a:r></a:p>' })
  const tab = await openDeck(desk.file('pitch.pptx', await pptxBytes({ slides: [box, box], master: { shapes: name } })))
  // The part's path serves as an id: a master is drawn and read by it as a slide is by its own.
  const { partPath: part } = (await tab.ask('readDeckDetails')).masters[0]!
  const texts = (): Promise<string[]> => Promise.all([part, 's_1', 's_2'].map(id => shown(tab, id)))
  // What comes from the master is drawn first, so `shown` finds this name on the slides, and not
  // their "Offer".
  expect(await texts()).toEqual(['Tarvon', 'Tarvon', 'Tarvon'])
  await tab.edit({ op: 'setText', target: { part, el: 'e_7' }, paragraphs: [{ runs: [{ text: 'Ostberg' }] }] })
  expect(await texts()).toEqual(['Ostberg', 'Ostberg', 'Ostberg'])
  expect(await tab.ask('readText', { slide: part, el: 'e_7' })).toMatchObject([{ runs: [{ text: 'Ostberg' }] }])
  await tab.ask('undo')
  expect(await texts()).toEqual(['Tarvon', 'Tarvon', 'Tarvon'])
})

test('a deck moves with "Save As", with all its pages, but never into the file of another open deck', async () => {
  const [path, taken] = [await deckFile(), await deckFile('taken.pptx')]
  const [one, other] = [await openDeck(path), await openDeck(path)]
  await openDeck(taken)
  await one.edit(write('New'))
  // Three rounds of the dialog: a file that another deck has open, no choice at all, and a free
  // name. Only the second is refused without an error, since the user has just thought better of
  // it.
  desk.runtime.answers.save.push(taken, undefined, desk.path('copy.pptx'))
  expect(await one.ask('saveAs')).toEqual({ ok: false, error: '“taken.pptx” is open in another tab. Choose another name' })
  expect(await one.ask('saveAs')).toEqual({ ok: false })
  expect(desk.runtime.shown.save.at(-1)!.startPath).toBe(path)
  expect(await one.ask('saveAs')).toEqual({ ok: true, path: desk.path('copy.pptx') })
  await expect.poll(() => other.deck()).toMatchObject({ path: desk.path('copy.pptx'), isUnsaved: false })
  // The old file keeps its old words: the edit went only into the new one.
  expect(await Promise.all([path, taken, desk.path('copy.pptx')].map(saved))).toEqual(['Offer, Offer', 'Offer, Offer', 'New, Offer'])
  expect(desk.shell.tabs().map(({ title }) => title)).toContain('copy.pptx')
})

test('an audience sees the deck and what it is told, and goes with its presenter', async () => {
  const path = await deckFile()
  const tab = await openDeck(path)
  await tab.edit(write('Given up'))
  // With one screen there is no place for it.
  expect(await tab.ask('openAudience')).toBe(false)
  // A second screen, to the right of the first, for this window alone.
  vi.spyOn(tab.page.window, 'otherScreens').mockResolvedValue([{ x: 1600, y: 0, width: 1280, height: 800 }])
  expect(await tab.ask('openAudience')).toBe(true)
  const audience = desk.runtime.windows.pages().find(({ kind }) => kind === 'slides-audience') as FakePage
  desk.runtime.tell(tab.page, SLIDES.messages.tellShow, { slide: 2 }, true)
  expect(audience.pushed.at(-1)).toEqual({ channel: SLIDES.events.showTold, payload: { slide: 2 } })
  // The message was pushed and also kept, so an audience's page that loads later can still ask for
  // it.
  expect(await desk.runtime.ask(audience, SLIDES.requests.readShow)).toEqual({ slide: 2 })
  const dropChanges = 1
  // The audience shows the deck as well, but does not count as keeping its work, so closing the
  // presenter's tab asks.
  desk.runtime.answers.message.push(dropChanges)
  await desk.shell.closeTab(tab.id)
  expect(audience.isDestroyed).toBe(true)
  // "Given up" would show here if the audience's page had kept the deck alive.
  expect(await shown(await openDeck(path))).toBe('Offer')
})

test('a style is kept for other decks only when the user wants it', async () => {
  const tab = await openDeck(await deckFile())
  const style = { name: 'Firm', topic: '', createdAt: '2027-01-01', styleSkill: 'Titles in blue' }
  const [keep, refuse] = [0, 1]
  desk.runtime.answers.message.push(refuse, keep)
  // The entries of the array are evaluated in turn, so the list is read after the user has
  // answered.
  expect([await tab.ask('saveStyleTemplate', style), await tab.ask('listStyleTemplates')]).toEqual([false, []])
  expect([await tab.ask('saveStyleTemplate', style), await tab.ask('listStyleTemplates')]).toEqual([true, [style]])
  // A style of a million characters is an error for the page, not a false as when the user
  // refuses.
  await expect(tab.ask('saveStyleTemplate', { ...style, styleSkill: 'x'.repeat(1_000_000) })).rejects.toThrow()
})
