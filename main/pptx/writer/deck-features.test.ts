/*
 * Exercises sections, notes and comments on small decks built in memory. Each test opens a deck of
 * empty slides, changes it through the writer's functions, and reads the result back through the
 * getters or straight from the XML in the archive. Steps within a test build on each other, so
 * their order matters. Where a form of XML is needed that the writer does not make itself, the
 * test puts it into the archive first. Saved decks are passed to deckProblems, which has to find
 * nothing.
 */
import { expect, test } from 'vitest'
import { deckProblems } from '../../../test/fakes/deck-problems'
import { pptxBytes } from '../../../test/fakes/pptx'
import type { OpenedDeck } from '../model'
import { openPptx, reparseDeck } from '../reader'
import { addSlideComment, copyComments, deleteSlideComment, getSlideComments, pasteComments } from './comments'
import { declareTypes, relatePart } from './parts'
import { getSlideNotes, setSlideNotes } from './notes'
import { savePptx } from './save-pptx'
import { addSection, getSections, moveSection, moveSlide, removeSection, renameSection, setSections } from './sections'

const deckOf = async (slideCount: number): Promise<OpenedDeck> => openPptx(await pptxBytes({ slides: Array(slideCount).fill('') }))

const slidePath = (number: number): string => `ppt/slides/slide${number}.xml`

/** Names with the numbers of their slides, counted from 0. */
const sectionsOf = (opened: OpenedDeck): string =>
  getSections(opened)
    .map(({ name, slideIndices }) => `${name}:${slideIndices.join('')}`)
    .join(' ')

test('sections and slides keep together', async () => {
  // Ids exist only once a section has been made, so each step looks them up by name when it runs.
  const idOf = (opened: OpenedDeck, name: string): string => getSections(opened).find(section => section.name === name)!.id
  // Each row is a change, the sections after it and the file numbers in deck order; "C:23" holds
  // the slides at 2 and 3. The first step cuts the default section at 2, so the new one takes 2 to
  // 4. moveSlide(0, 9) stops at the end and joins D: 12345 becomes 23451, and D grows from 4 to
  // 34. Moving D up carries its slides 1 and 5 along, so 23415 becomes 21534. Removing the first
  // section leaves its slide to the next.
  const steps: [what: (opened: OpenedDeck) => unknown, sections: string, slides: string][] = [
    [opened => addSection(opened, 2, 'B & "b"'), 'Default Section:01 B & "b":234', '12345'],
    [opened => renameSection(opened, idOf(opened, 'B & "b"'), 'B'), 'Default Section:01 B:234', '12345'],
    [opened => addSection(opened, 2, 'C'), 'Default Section:01 B: C:234', '12345'],
    [opened => addSection(opened, 4, 'D'), 'Default Section:01 B: C:23 D:4', '12345'],
    [opened => removeSection(opened, idOf(opened, 'B')), 'Default Section:01 C:23 D:4', '12345'],
    [opened => moveSlide(opened, 0, 9), 'Default Section:0 C:12 D:34', '23451'],
    [opened => moveSlide(opened, 4, 3), 'Default Section:0 C:12 D:34', '23415'],
    // To the end of its own section, and back.
    [opened => moveSlide(opened, 1, 2), 'Default Section:0 C:12 D:34', '24315'],
    [opened => moveSlide(opened, 2, 1), 'Default Section:0 C:12 D:34', '23415'],
    [opened => moveSection(opened, idOf(opened, 'D'), 'up'), 'Default Section:0 D:12 C:34', '21534'],
    [opened => removeSection(opened, idOf(opened, 'Default Section')), 'D:012 C:34', '21534'],
  ]
  const opened = await deckOf(5)
  for (const [change, sections, slides] of steps) {
    expect(change(opened)).toBeTruthy()
    expect(sectionsOf(opened)).toBe(sections)
    // The deck in memory and one parsed anew from the archive must agree on the order.
    for (const deck of [opened.deck, reparseDeck(opened).deck]) {
      expect(deck.slides.map(({ path }) => /\d/.exec(path)![0]).join('')).toBe(slides)
    }
  }
  expect(await deckProblems(await savePptx(opened))).toEqual([])
  // An index past the last slide, an id that no section has and a section that is first already
  // each give null.
  expect([addSection(opened, 5, ''), renameSection(opened, 'x', ''), moveSection(opened, idOf(opened, 'D'), 'up')]).toEqual([
    null,
    null,
    null,
  ])
  setSections(opened, [])
  expect(opened.archive.readText('ppt/presentation.xml')).not.toContain('extLst')
  expect(moveSlide(opened, 1, 1)).toBe(false)
})

test('notes are written and read line by line', async () => {
  const opened = await deckOf(2)
  // The cases run on the same slide one after another, so the second empties notes that exist and
  // the third fills them again. A line break at the very end is not read back; the empty line in
  // the middle is.
  for (const [text, read] of [
    ['x < y & z\n\nb\n', 'x < y & z\n\nb'],
    ['', ''],
    ['one', 'one'],
  ] as const) {
    expect(setSlideNotes(opened, 1, text)).toBe(true)
    expect(getSlideNotes(opened.archive, slidePath(2))).toBe(read)
    expect(await deckProblems(await savePptx(opened))).toEqual([])
  }
  expect([setSlideNotes(opened, 2, ''), getSlideNotes(opened.archive, slidePath(1))]).toEqual([false, ''])
  // Notes that stay empty make no page for them.
  expect([setSlideNotes(opened, 0, ''), opened.archive.has('ppt/notesSlides/notesSlide2.xml')]).toEqual([true, false])
})

test('the master of notes has places for the slide and the notes, also where an earlier save left it empty', async () => {
  const opened = await deckOf(1)
  setSlideNotes(opened, 0, 'x')
  const path = 'ppt/notesMasters/notesMaster1.xml'
  // Counts the places for slide image and body whose next size has a width that starts with 1 to
  // 9, so a place of width 0 does not count.
  const placed = (): number => opened.archive.readText(path)!.match(/<p:ph type="(?:sldImg|body)".*?<a:ext cx="[1-9]/g)?.length ?? 0
  expect(placed()).toBe(2)
  // The greedy match runs from the first shape to the last and leaves the master without any.
  // Writing notes again has to bring the places back.
  opened.archive.writeText(path, opened.archive.readText(path)!.replace(/<p:sp>.*<\/p:sp>/, ''))
  setSlideNotes(opened, 0, 'y')
  expect([placed(), await deckProblems(await savePptx(opened))]).toEqual([2, []])
})

test('an edit of notes leaves other paragraphs and line breaks as they are', async () => {
  const opened = await deckOf(1)
  setSlideNotes(opened, 0, 'x')
  const path = 'ppt/notesSlides/notesSlide1.xml'
  const first = '<a:p><a:pPr algn="ctr"/><a:r><a:rPr b="1"/><a:t>first</a:t></a:r></a:p>'
  const run = (text: string): string => `<a:r><a:rPr dirty="0"/><a:t>${text}</a:t></a:r>`
  // Two lines in one paragraph, parted by a:br. The text that is read shows no difference from two
  // paragraphs, so writing has to work it out from the old XML.
  const old = `${first}<a:p>${run('nine')}<a:br/>${run('Monday')}</a:p>`
  opened.archive.writeText(
    path,
    opened.archive.readText(path)!.replace(/<a:p>.*(?=<\/p:txBody>)/, () => old),
  )
  expect(getSlideNotes(opened.archive, slidePath(1))).toBe('first\nnine\nMonday')
  // The second case starts from the result of the first. Its new line becomes a paragraph of its
  // own and does not slip into the one with the break.
  for (const [text, paragraphs] of [
    ['first\nnine\nTuesday', `${first}<a:p>${run('nine')}<a:br/>${run('Tuesday')}</a:p>`],
    ['first\nnew\nnine\nTuesday', `${first}<a:p>${run('new')}</a:p><a:p>${run('nine')}<a:br/>${run('Tuesday')}</a:p>`],
  ] as const) {
    setSlideNotes(opened, 0, text)
    expect(opened.archive.readText(path)).toContain(`<a:lstStyle/>${paragraphs}</p:txBody>`)
  }
})

test('who writes a word into notes changes the look of no other: neither bold letters nor the list that it stands in', async () => {
  const opened = await deckOf(1)
  setSlideNotes(opened, 0, 'x')
  const path = 'ppt/notesSlides/notesSlide1.xml'
  const run = (look: string, text: string): string => `<a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r>`
  const list = (...runs: string[]): string => `<a:p><a:pPr lvl="1"/>${runs.join('')}<a:endParaRPr b="1"/></a:p>`
  // Kept as the starting point of each case, so no case sees the result of another.
  const notes = opened.archive.readText(path)!
  // Text put in between two runs goes to the second: "& " takes the italic look of " now". Cutting
  // "ay" shortens the bold run alone. The two faces share their first UTF-16 half, so a comparison
  // by code units would cut the character apart. Enter gives two paragraphs with the same list
  // level and end properties. The empty paragraph has no run to follow, so its text comes with
  // dirty="0".
  for (const [old, text, expected] of [
    [list(run('b="1"', 'Pay'), run('i="1"', ' now')), 'Pay & now', list(run('b="1"', 'Pay'), run('i="1"', ' &amp; now'))],
    [list(run('b="1"', 'Pay'), run('i="1"', ' now')), 'P now', list(run('b="1"', 'P'), run('i="1"', ' now'))],
    [list(run('b="1"', 'Pay'), run('i="1"', ' 😀')), 'Pay 😁', list(run('b="1"', 'Pay'), run('i="1"', ' 😁'))],
    [list(run('b="1"', 'Pay now')), 'Pay\n now', list(run('b="1"', 'Pay')) + list(run('b="1"', ' now'))],
    [list(), 'new', `<a:p><a:pPr lvl="1"/>${run('dirty="0"', 'new')}</a:p>`],
  ] as const) {
    opened.archive.writeText(
      path,
      notes.replace(/<a:p>.*(?=<\/p:txBody>)/, () => old),
    )
    setSlideNotes(opened, 0, text)
    expect(opened.archive.readText(path)).toContain(`<a:lstStyle/>${expected}</p:txBody>`)
  }
})

test('comments belong to their authors and go with the last one', async () => {
  const opened = await deckOf(2)
  const at = new Date('2026-03-01T09:30:00Z')
  const add = (slide: number, author: string, text = ''): unknown => addSlideComment(opened, slide, { author, text, at })
  // One letter for each word between spaces: Ana, "A", & and Co give A"&C. Quote and ampersand
  // also test the escaping in attributes.
  const ana = { authorId: 0, author: 'Ana "A" & Co', initials: 'A"&C', dt: '2026-03-01T09:30:00.000Z' }
  expect(add(0, ana.author, 'a < b')).toEqual({ ...ana, idx: 1, text: 'a < b' })
  // Other programs write authors who are signed in with more inside.
  const authors = 'ppt/commentAuthors.xml'
  // The author is now an element with content, so the next change of lastIdx must touch the start
  // tag only.
  opened.archive.writeText(authors, opened.archive.readText(authors)!.replace(/(<p:cmAuthor [^>]*)\/>/, '$1><p:extLst/></p:cmAuthor>'))
  // Numbers run on for each author through the presentation, so this one gets 2 although it is the
  // first on its slide.
  add(1, ana.author)
  add(1, 'Bruno')
  expect(getSlideComments(opened.archive, slidePath(1))).toEqual([{ ...ana, idx: 1, text: 'a < b' }])
  expect(getSlideComments(opened.archive, slidePath(2)).map(({ author, idx }) => [author, idx])).toEqual([
    [ana.author, 2],
    ['Bruno', 1],
  ])
  expect(opened.archive.readText(authors)).toContain('<p:extLst/></p:cmAuthor>')
  expect(await deckProblems(await savePptx(opened))).toEqual([])

  expect(deleteSlideComment(opened, 1, { authorId: 0, idx: 1 })).toBe(false)
  expect(deleteSlideComment(opened, 0, { authorId: 0, idx: 1 })).toBe(true)
  expect([...opened.archive.entries.keys()].filter(path => path.startsWith('ppt/comments/'))).toEqual(['ppt/comments/comment2.xml'])
  expect(await deckProblems(await savePptx(opened))).toEqual([])
})

test('a comment on a copied slide is not one on the original', async () => {
  const opened = await deckOf(2)
  const comment = { author: 'Ana', text: 'a', at: new Date(0) }
  addSlideComment(opened, 0, comment)
  const rels = (number: number): string => `ppt/slides/_rels/slide${number}.xml.rels`
  // Both slides now point to the same comments part, as after copying a slide.
  opened.archive.writeText(rels(2), opened.archive.readText(rels(1))!)
  const counts = (): number[] => [1, 2].map(number => getSlideComments(opened.archive, slidePath(number)).length)
  // This write splits them: slide 2 gets a part with the old comment and the new one, and slide 1
  // keeps its one.
  addSlideComment(opened, 1, comment)
  expect(counts()).toEqual([1, 2])
  expect(deleteSlideComment(opened, 0, { authorId: 0, idx: 1 })).toBe(true)
  expect(counts()).toEqual([0, 2])
  expect(await deckProblems(await savePptx(opened))).toEqual([])
})

test('comments of the newer kind are read, written, deleted and copied with their replies', async () => {
  const opened = await deckOf(2)
  const { archive } = opened
  const at = new Date('2026-03-01T09:30:00Z')
  const body = (text: string): string => `<p188:txBody><a:bodyPr/><a:lstStyle/><a:p><a:r><a:t>${text}</a:t></a:r></a:p></p188:txBody>`
  const names = (id: number, author: string): string => `id="{0000000${id}-A}" authorId="{${author}}" created="2026-03-01T09:30:00.000"`
  // In the XML the replies stand before the text of what they answer; reading still has to put the
  // question first.
  const replies = `<p188:replyLst><p188:reply ${names(2, 'R')}>${body('Yes &amp; no')}</p188:reply><p188:reply ${names(3, 'A')}>${body('Thanks')}</p188:reply></p188:replyLst>`
  const place = '<pc:sldMkLst xmlns:pc="c"><pc:docMk/><pc:sldMk cId="7" sldId="256"/></pc:sldMkLst>'
  const type = 'http://schemas.microsoft.com/office/2018/10/relationships'
  const put = (owner: string, kind: string, path: string, xml: string): void => {
    archive.writeText(path, xml)
    declareTypes(archive, { [path]: `application/vnd.ms-powerpoint.${kind}+xml` })
    relatePart(archive, owner, `${type}/${kind}`, path)
  }
  const list = `xmlns:p188="p" xmlns:a="a"`
  const author = (id: string, name: string): string =>
    `<p188:author id="{${id}}" name="${name}" initials="${id}" userId="u" providerId="None"/>`
  put(
    'ppt/presentation.xml',
    'authors',
    'ppt/authors.xml',
    `<p188:authorLst ${list}>${author('A', 'Ana')}${author('R', 'Rui')}</p188:authorLst>`,
  )
  const thread = `<p188:cm ${names(1, 'A')}>${place}${replies}${body('Is it paid?')}</p188:cm>`
  put(slidePath(1), 'comments', 'ppt/comments/modernComment_100_7.xml', `<p188:cmLst ${list}>${thread}</p188:cmLst>`)
  const said = (number: number, from = archive): string[] =>
    getSlideComments(from, slidePath(number)).map(({ author: name, text, isReply }) => `${isReply ? '> ' : ''}${name}: ${text}`)
  expect(said(1)).toEqual(['Ana: Is it paid?', '> Rui: Yes & no', '> Ana: Thanks'])
  // These comments have ids in braces, so authorId and idx are numbers that reading gives them,
  // and the time gains a Z.
  expect(getSlideComments(archive, slidePath(1))[0]).toMatchObject({ authorId: 0, idx: 1, dt: '2026-03-01T09:30:00.000Z' })

  addSlideComment(opened, 0, { author: 'Eva', text: 'Due\nsoon', at })
  addSlideComment(opened, 1, { author: 'Rui', text: 'Seen', at })
  expect([said(1).at(-1), said(2)]).toEqual(['Eva: Due\nsoon', ['Rui: Seen']])
  // One part for each slide. The filter would also catch commentAuthors.xml, so this shows too
  // that no author list of the older kind came up.
  expect(Array.from(archive.entries.keys()).filter(path => path.includes('omment'))).toHaveLength(2)
  const other = await deckOf(1)
  // The other deck has no threads, so the comments land in the older kind, where the replies stand
  // as comments of their own.
  pasteComments(other.archive, slidePath(1), copyComments(archive, slidePath(1))!)
  expect(said(1, other.archive)).toEqual(['Ana: Is it paid?', 'Rui: Yes & no', 'Ana: Thanks', 'Eva: Due\nsoon'])

  // Replies stay, and the first of them stands by itself.
  expect(deleteSlideComment(opened, 0, { authorId: 0, idx: 1 })).toBe(true)
  expect(said(1)).toEqual(['Rui: Yes & no', '> Ana: Thanks', 'Eva: Due\nsoon'])
  // Number 3 is "Thanks", by now the second on the slide: numbers are not positions.
  expect(deleteSlideComment(opened, 0, { authorId: 0, idx: 3 })).toBe(true)
  const [seen] = getSlideComments(archive, slidePath(2))
  expect(deleteSlideComment(opened, 1, seen!)).toBe(true)
  expect([said(1), said(2)]).toEqual([['Rui: Yes & no', 'Eva: Due\nsoon'], []])
  expect(archive.readText('ppt/comments/modernComment_100_7.xml')).toContain(place)
  expect(await deckProblems(await savePptx(opened))).toEqual([])
})

test('a reply stays when what it answers is deleted, and answers nothing any more', async () => {
  const opened = await deckOf(1)
  // Both get idx 1, each being the first of its author, so just authorId tells them apart.
  for (const author of ['Ana', 'Rui']) addSlideComment(opened, 0, { author, text: author, at: new Date(0) })
  const path = 'ppt/comments/comment1.xml'
  const info = (parent: string): string =>
    `<p:extLst><p:ext uri="{C}"><p15:threadingInfo xmlns:p15="http://schemas.microsoft.com/office/powerpoint/2012/main">${parent}</p15:threadingInfo></p:ext></p:extLst>`
  const reply = `<p:text>Rui</p:text>${info('<p15:parentCm authorId="0" idx="1"/>')}`
  opened.archive.writeText(path, opened.archive.readText(path)!.replace('<p:text>Rui</p:text>', reply))
  const said = (): unknown[] => getSlideComments(opened.archive, slidePath(1)).map(({ text, isReply }) => (isReply ? [text] : text))
  expect(said()).toEqual(['Ana', ['Rui']])
  deleteSlideComment(opened, 0, { authorId: 0, idx: 1 })
  expect(said()).toEqual(['Rui'])
  // Only the parentCm goes; the element around it stays, empty.
  expect(opened.archive.readText(path)).toContain(`<p:text>Rui</p:text>${info('')}`)
})
