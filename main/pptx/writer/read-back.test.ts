/*
 * Saves small decks and reads the bytes back against the content of an opened one: equal content
 * passes, and a difference is refused with the code `incomplete`. `editDeck` builds the decks from
 * fake slides and runs the edits on them, `contentOf` takes what is expected, and `readBackPptx`
 * compares it with the file that `savePptx` gives. The last test looks into the zip itself, at how
 * media are packed.
 */
import { expect, test } from 'vitest'
import { editDeck } from '../../../test/fakes/edited-deck'
import { shapeXml } from '../../../test/fakes/pptx'
import { ZipArchive } from '../../files/zip'
import type { OpenedDeck } from '../model'
import { contentOf, readBackPptx, savePptx } from '.'

type EditOp = Parameters<typeof editDeck>[1]

const line = (text: string): string => shapeXml({ text: `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>` })

async function edited(...ops: EditOp[]): Promise<OpenedDeck> {
  return (await editDeck({ slides: [line('One'), line('Two')] }, ...ops)).opened
}

/**
 * Slides count from 0, so this edits slide2.xml, while `notes` belongs to slide1.xml.
 */
const text = (words: string): EditOp => ({ op: 'setText', target: { slide: 1, el: 'e_2' }, paragraphs: [{ runs: [{ text: words }] }] })
const notes = (words: string): EditOp => ({ op: 'setNotes', target: { slide: 0 }, text: words })

test('a file that lacks a slide, a word or a note of the deck is told from one that has all', async () => {
  const shown = await edited(text('Sixty & days'), notes('Slowly'))
  const content = contentOf(shown)
  await expect(readBackPptx(await savePptx(shown), content)).resolves.toBeUndefined()
  for (const [ops, missing] of [
    [[notes('Slowly')], /slide2.xml has other words/],
    [[text('Sixty & days')], /slide1.xml has other notes/],
    [[text('Sixty & days'), notes('Fast')], /slide1.xml has other notes/],
    [[text('Sixty & days'), notes('Slowly'), { op: 'moveSlide', target: { slide: 1 }, to: 0 }], /other slides/],
    [[text('Sixty & days'), notes('Slowly'), { op: 'duplicateSlide', target: { slide: 0 } }], /other slides/],
  ] as const) {
    const file = await savePptx(await edited(...ops))
    await expect(readBackPptx(file, content)).rejects.toMatchObject({ code: 'incomplete', message: expect.stringMatching(missing) })
  }
})

test('many slides can change at once, also when each leads to another one', async () => {
  // Twelve slides are more than the eight that are read back in one round, so the second round
  // reads four slides whose links lead to one of the first round.
  const slides = Array.from({ length: 12 }, () => line('Rent'))
  const links = slides.map((_, slide) => ({ op: 'setLink', target: { slide, el: 'e_2' }, link: { kind: 'slide', slideIndex: 1 } }))
  const { opened } = await editDeck({ slides }, ...links)
  await expect(readBackPptx(await savePptx(opened), contentOf(opened))).resolves.toBeUndefined()
})

test('films and pictures are stored as they are, in every save anew', async () => {
  const { archive, deck } = await edited(notes('Slowly'))
  // 5,000 zero bytes would shrink a lot if they were deflated, so equal sizes show that they were
  // only stored.
  archive.entries.set('ppt/media/film.mp4', new Uint8Array(5_000))
  const film = ZipArchive.open(await savePptx({ archive, deck }))
    .entries()
    .find(({ path }) => path.endsWith('.mp4'))!
  expect([film.packed.length, film.size]).toEqual([5_000, 5_000])
})
