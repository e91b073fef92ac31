import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pptxBytes, shapeXml } from '../../../test/fakes/pptx'
import { openSlidesDesk, type SlidesDesk, type SlidesTab } from '../../../test/fakes/slides-desk'
import { openPptx } from '../../pptx'
import type { ShapeNode } from '../render/channels'

let desk: SlidesDesk
beforeEach(async () => void (desk = await openSlidesDesk()))
afterEach(async () => {
  vi.useRealTimers()
  await desk.dispose()
})

const PLACE = '<a:xfrm><a:off x="952500" y="952500"/><a:ext cx="4762500" cy="952500"/></a:xfrm><a:prstGeom prst="rect"/>'
const box = shapeXml({ id: 2, spPr: PLACE, text: '<a:p><a:r><a:t>Offer</a:t></a:r></a:p>' })

async function deckFile(name = 'pitch.pptx', slides = 2): Promise<string> {
  return desk.file(name, await pptxBytes({ slides: Array.from({ length: slides }, () => box) }))
}

async function openDeck(path?: string): Promise<SlidesTab> {
  const tab = await desk.openTab(path)
  await tab.ask('openDeck')
  return tab
}

const write = (text: string, slide = 's_1') => ({ op: 'setText', target: { slide, el: 'e_2' }, paragraphs: [{ runs: [{ text }] }] })

async function shown(tab: SlidesTab, slide = 's_1'): Promise<string> {
  const [drawn] = await tab.ask('readSlides', [slide], 1280)
  return (drawn!.slide.nodes[0] as ShapeNode).text!.lines.map(({ runs }) => runs.map(({ text }) => text).join('')).join('\n')
}

async function saved(path: string): Promise<string> {
  const { deck } = await openPptx(readFileSync(path))
  return deck.slides.map(({ originalXml }) => /<a:t>(.*?)<\/a:t>/.exec(originalXml)?.[1]).join(', ')
}

test('two pages on one file share its deck: what one does the other sees, undoes and saves', async () => {
  const path = await deckFile()
  const [one, other] = await Promise.all([openDeck(path), openDeck(join(dirname(path), '.', 'x', '..', 'pitch.pptx'))])
  await one.edit(write('Settled'))
  expect(await shown(other)).toBe('Settled')
  await vi.waitFor(() => expect(other.deck()).toMatchObject({ canUndo: true, isUnsaved: true }))
  expect(other.deck()).toEqual(one.deck())
  expect(await other.ask('undo')).toBe(true)
  expect([await shown(one), await other.ask('undo')]).toEqual(['Offer', false])
  await vi.waitFor(() => expect(one.deck()).toMatchObject({ canRedo: true, isUnsaved: false }))
  await one.ask('redo')
  expect(await other.ask('save')).toEqual({ ok: true, path })
  expect(await saved(path)).toBe('Settled, Offer')
})

test('a page reads the text that a slide does not show, and copies elements into another deck', async () => {
  const [one, other] = [await openDeck(await deckFile()), await openDeck(await deckFile('other.pptx', 1))]
  await one.edit(write('Offer  '))
  expect(await one.ask('readText', { slide: 's_1', el: 'e_2' })).toMatchObject([{ runs: [{ text: 'Offer  ' }] }])
  const items = await one.ask('copyElements', 's_1', ['e_2'])
  await other.edit({ op: 'pasteElements', target: { slide: 's_1' }, items, dx: 0, dy: 0 })
  const [drawn] = await other.ask('readSlides', ['s_1'], 1280)
  expect(drawn!.slide.nodes).toHaveLength(2)
  await one.edit({ op: 'setNotes', target: { slide: 's_2' }, text: 'Begin with cost' })
  expect([await one.ask('readNotes', 's_2'), await one.ask('readNotes', 's_1')]).toEqual(['Begin with cost', ''])
})
