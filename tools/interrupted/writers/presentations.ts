import { writeFileSync } from 'node:fs'
import { SLIDES, shownSlide, type DeckState, type SentSlide } from '../../../main/hosts/slides/channels'
import { pptxBytes, shapeXml } from '../../../test/fakes/pptx'
import type { FakePage } from '../../../test/fakes/runtime'
import { type Desk, documentsOf } from '../desk'
import { NEW, OLD, succeeds, type Writer } from './writer'

export const PRESENTATION_WRITERS: readonly Writer[] = [
  {
    name: 'a presentation',
    async begin(desk) {
      const { ask, write } = await openDeck(desk, 'pitch.pptx')
      await write(NEW)
      return () => succeeds(ask('save'))
    },
    find: findDecks,
  },
  {
    name: 'a presentation under the name of another',
    async begin(desk) {
      writeFileSync(desk.path('other.pptx'), await deckWith('another'))
      const { ask, write } = await openDeck(desk, 'pitch.pptx')
      await write(NEW)
      desk.runtime.answers.save.push(desk.path('other.pptx'))
      return () => succeeds(ask('saveAs'))
    },
    find: findDecks,
  },
  {
    name: 'unsaved work in a presentation',
    async begin(desk) {
      const { ask, write } = await openDeck(desk, 'pitch.pptx')
      await write('kept before')
      await ask('keepUnsaved')
      await write(NEW)
      return async () => (await ask('keepUnsaved')) === true
    },
    find: findDecks,
  },
  {
    name: 'a presentation that gets its first words as its name',
    async begin(desk) {
      await desk.shell.documents.create('slides')
      const [page] = desk.shell.window!.views() as FakePage[]
      const ask = askerOf(desk, page!)
      await ask('openDeck')
      const offset = { x: 0, y: 0, cx: 5_000_000, cy: 1_000_000 }
      const words = { kind: 'textbox', offset, paragraphs: [{ runs: [{ text: NEW }] }] }
      await ask('edit', { ops: [{ op: 'addElement', target: { slide: 0 }, ...words }] })
      return () => succeeds(ask('save'))
    },
    // For a moment the file bears both names.
    find: async desk => [...new Set(((await findDecks(desk)) as string[][]).map(([, text]) => text))],
  },
]

function askerOf({ runtime }: Desk, page: FakePage) {
  return (name: keyof typeof SLIDES.requests, ...args: unknown[]) => runtime.ask(page, SLIDES.requests[name], ...args)
}

function deckWith(text: string): Promise<Uint8Array> {
  const place = '<a:xfrm><a:off x="0" y="0"/><a:ext cx="5000000" cy="1000000"/></a:xfrm><a:prstGeom prst="rect"/>'
  return pptxBytes({ slides: [shapeXml({ id: 2, spPr: place, text: `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>` })] })
}

async function openDeck(desk: Desk, name: string) {
  writeFileSync(desk.path(name), await deckWith(OLD))
  const ask = askerOf(desk, await desk.open('slides', desk.path(name)))
  await ask('openDeck')
  const write = (text: string) =>
    ask('edit', { ops: [{ op: 'setText', target: { slide: 's_1', el: 'e_2' }, paragraphs: [{ runs: [{ text }] }] }] })
  return { ask, write }
}

async function findDecks(desk: Desk): Promise<unknown> {
  const found = Object.keys(await documentsOf(desk)).map(async name => {
    const ask = askerOf(desk, await desk.open('slides', desk.path(name)))
    const deck = (await ask('openDeck')) as DeckState | null
    const [sent] = deck ? ((await ask('readSlides', [deck.slides[0]!.id], 1280)) as SentSlide[]) : []
    const texts = sent && shownSlide(sent).slide.nodes.flatMap(node => ('text' in node ? (node.text?.lines ?? []) : []))
    const text = texts?.flatMap(({ runs }) => runs.map(({ text: words }) => words)).join('') ?? 'damaged'
    return [name, text, ...(deck?.isRestored ? ['unsaved'] : [])]
  })
  return Promise.all(found)
}
