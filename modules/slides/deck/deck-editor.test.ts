/*
 * Checks, against a fake host, that the deck editor and the commands built on it act on the right
 * slide when edits, deck changes and steps of the user overlap. Each test makes its own editor
 * with `playDeck`, replaces the host calls it needs, and usually records the operations that reach
 * `edit`. A fake that changes the deck calls `tell` before it answers, because the editor reads
 * the slide anew right after the answer and has to know the new version by then. Drawings come
 * asynchronously, so several tests poll `editor.shown` before they select or change something.
 */
import { expect, test } from 'vitest'
import { playDeck } from '../../../test/fakes/played-deck'
import type { DeckState, EditOp, OfferedLayout, SlideBundle, SlideDetails } from '../../../main/hosts/slides/channels'
import type { SlidesDesk } from '../desk/desk'
import { insertFilledTable, placeHere } from '../editing/inserting'
import { align } from '../editing/arranging'
import { fillSelected } from '../editing/fills'
import { replaceSelectedPicture } from '../editing/media'
import { targetOf } from './nodes'
import { changeSelected, moveSelected } from './selected'
import { addSection, addSlide, cutSlides, moveSlides, pasteAgain, pasteSlides } from './slide-edits'

test('a new slide does not look like one that is gone, whose id it got', async () => {
  const deckOf = (...slides: [id: string, version: number][]) => ({ slides: slides.map(([id, version]) => ({ id, version })) }) as DeckState
  const { editor, tell } = playDeck(deckOf(['s_1', 1], ['s_2', 1]), {
    readSlides: async ([id]) => [{ id: id!, version: 1, drawing: '{"nodes":[]}' }],
  })
  // By itself the editor asks only for the slide it shows, here s_1. The drawing of s_2 has to be
  // there as well, or there would be nothing old to mistake for the new slide.
  editor.slides.want('s_2')
  await expect.poll(() => editor.snapshot.drawings.size).toBe(2)
  // With s_2 gone from the deck its drawing is forgotten. The next deck brings the id back with
  // version 2, for which nothing has been read.
  tell(deckOf(['s_1', 1]))
  tell(deckOf(['s_1', 1], ['s_2', 2]))
  editor.showSlide('s_2')
  // Looked at without waiting, before a new drawing can come. A drawing left over from the first
  // s_2 would make `isThere` true, and held keys would go to a slide that no longer exists.
  expect([editor.shown, editor.isThere]).toEqual([undefined, false])
})

test('the host draws a slide once for all who want it after an edit', async () => {
  const drawn: number[] = []
  let version = 1
  const deck = () => ({ slides: [{ id: 's_1', version }] }) as DeckState
  const { editor, tell } = playDeck(deck(), {
    readSlides: async ([id]) => {
      // Notes the version at the time of each read, so a slide that is read twice for one version
      // shows as a repeated number.
      drawn.push(version)
      return [{ id: id!, version, drawing: '{"nodes":[]}' }]
    },
    edit: async () => {
      version++
      // The new deck comes while the edit is still unanswered. The editor then leaves the reading
      // to the end of its edit, but the watcher below wants the slide as soon as it hears of the
      // version. Both have to be served by one read.
      tell(deck())
      return { applied: true }
    },
  })
  // As the list of slides does.
  editor.store.watch(
    ({ deck: { slides } }) => slides[0]!.version,
    () => editor.slides.want('s_1'),
  )
  await expect.poll(() => editor.shown?.version).toBe(1)
  await editor.edit([])
  // There is no polling here: once `edit` resolves, version 2 must already be on the canvas.
  expect([editor.shown?.version, drawn]).toEqual([2, [1, 2]])
})

test('the first section of a deck gives the slides before it one with a name in the language of the user', async () => {
  const scripts: unknown[] = []
  const slides = ['s_1', 's_2'].map(id => ({ id, version: 1 }))
  const { editor } = playDeck({ slides, sections: [] as unknown[] } as DeckState, {
    readSlides: async ids => ids.map(id => ({ id, version: 1, drawing: '{"nodes":[]}' })),
    edit: async ({ ops }) => {
      // Keeps each script as a whole. The nested list expected below thus also shows that both
      // sections are made in one edit.
      scripts.push(ops)
      return { applied: true }
    },
  })
  // The new section begins at the slide that is shown, at index 1. That leaves s_1 before it
  // without a section, which is why another one is expected at index 0.
  editor.showSlide('s_2')
  await addSection(editor, 'Nova secção', 'Secção predefinida')
  expect(scripts).toEqual([
    [
      { op: 'addSection', atSlideIndex: 0, name: 'Secção predefinida' },
      { op: 'addSection', atSlideIndex: 1, name: 'Nova secção' },
    ],
  ])
})

test('a picture covers the place of the one before it, but for one of quite another shape, such as a logo', async () => {
  const box = { x: 0, y: 0, w: 400, h: 300, rotationDeg: 0 }
  const node = { id: 'r_1', type: 'picture', sourceId: 'pic', durableId: 'e_1', box }
  const slide = { widthPx: 1000, heightPx: 500, scale: 1, nodes: [node] }
  let ops: readonly EditOp[] = []
  // The deck is as large in its own units as the drawing is in pixels, so the places expected
  // below can be read as pixels.
  const { editor } = playDeck({ size: { cx: 1000, cy: 500 }, slides: [{ id: 's_1', version: 1 }] } as DeckState, {
    readSlides: async ids => ids.map(id => ({ id, version: 1, drawing: JSON.stringify(slide) })),
    edit: async script => {
      ops = [...ops, ...script.ops]
      return { applied: true }
    },
  })
  await expect.poll(() => editor.shown).toBeDefined()
  editor.select(['e_1'])
  // The old picture is 400 by 300. One of 16 by 9 is near enough to that shape and keeps the box.
  // One of 500 by 100 is not: it is scaled by min(400 / 500, 300 / 100) = 0.8 to 400 by 80, and
  // centred at y = (300 - 80) / 2 = 110.
  for (const [width, height, places] of [
    [16, 9, []],
    [500, 100, [{ x: 0, y: 110, cx: 400, cy: 80 }]],
  ] as const) {
    ops = []
    // A PNG has its width and height as big-endian numbers at offsets 16 and 20, so these 24 bytes
    // are enough to tell the size, without any image data.
    const head = Buffer.alloc(24)
    head.write('89504e470d0a1a0a0000000d49484452', 'hex')
    head.writeUInt32BE(width, 16)
    head.writeUInt32BE(height, 20)
    await replaceSelectedPicture({ editor } as SlidesDesk, Promise.resolve({ name: 'logo', ext: 'png', bytes: head }))
    // The box has to be changed before the picture is replaced, and not at all where no place is
    // expected.
    expect(ops.map(({ op }) => op)).toEqual([...places.map(() => 'setTransform'), 'replacePicture'])
    expect(ops.slice(0, -1).map(op => op.box)).toEqual(places)
  }
})

test('what is undone on another slide is shown there', async () => {
  const deckOf = (...slides: [id: string, version: number][]) => ({ slides: slides.map(([id, version]) => ({ id, version })) }) as DeckState
  let undone: DeckState
  const { editor, tell } = playDeck(deckOf(['a', 1], ['b', 1], ['c', 1]), {
    undo: async () => {
      // Reads `undone` only when it is called, so each round can set the deck that its undo brings
      // back.
      tell(undone)
      return true
    },
  })
  // Each round is compared with the deck that the one before left. First only a changes, so a is
  // shown. Then all change, b among them, and b stays. Last, a slide that was not there before
  // wins, although b has changed too.
  for (const [after, shown] of [
    [deckOf(['a', 2], ['b', 1], ['c', 1]), 'a'],
    [deckOf(['a', 3], ['b', 3], ['c', 3]), 'b'],
    [deckOf(['a', 4], ['b', 4], ['c', 4], ['new', 4]), 'new'],
  ] as const) {
    editor.showSlide('b')
    undone = after
    await editor.undo()
    expect(editor.snapshot.slideId).toBe(shown)
  }
})

test('a pasted table comes with its words to the slide on which it was pasted, whatever is shown by then', async () => {
  const sent: EditOp[] = []
  const slides = ['s_1', 's_2'].map(id => ({ id, version: 1 }))
  const { editor } = playDeck({ slides } as DeckState, {
    // Elements of two slides may have one name.
    readSlides: async ([id]) => [
      { id: id!, version: 1, drawing: JSON.stringify({ nodes: [{ sourceId: '9' }], widthPx: 1280, heightPx: 720, scale: 1 }) },
    ],
    edit: async ({ ops }) => {
      sent.push(...ops)
      // Every edit claims to have created '9', a name that an element of s_2 has as well.
      return { applied: true, records: [{ created: ['9'] }] }
    },
  })
  await expect.poll(() => editor.shown).toBeDefined()
  const desk = { editor, text: { close: () => expect.fail('What is written on the other slide goes on') } } as unknown as SlidesDesk
  // The place is taken while s_1 is shown. All that follows has to go by it and not by the canvas.
  const place = placeHere(desk)
  editor.showSlide('s_2')
  await expect.poll(() => editor.shown).toBeDefined()
  await insertFilledTable(
    desk,
    { rows: [[[{ runs: [{ text: 'fee' }] }], []]], columnShares: [0.75, 0.25], merges: [{ row: 0, col: 0, toRow: 0, toCol: 1 }] },
    place,
  )
  // Selecting by name alone would have picked the element '9' of s_2.
  expect(editor.snapshot.selected).toEqual([])
  // The shares split a width of 9,144,000 EMU: 0.75 of it is 6,858,000 and 0.25 is 2,286,000. The
  // second cell has no paragraphs, so only the first is written, before the two are merged.
  expect(sent).toMatchObject([
    { op: 'addTable', target: { slide: 's_1' }, cols: 2 },
    { op: 'setTableColWidth', col: 0, wEmu: 6_858_000 },
    { op: 'setTableColWidth', col: 1, wEmu: 2_286_000 },
    { op: 'setTableCell', target: { slide: 's_1', el: '9' }, cells: [{ row: 0, col: 0 }] },
    { op: 'tableMerge', kind: 'merge-block', toCol: 1 },
  ])
})

test('a change is for what was selected when it was asked for, whatever is selected or shown by the time it can be made', async () => {
  const box = { x: 100, y: 50, w: 400, h: 300, rotationDeg: 0 }
  const nodes = ['e_1', 'e_2'].map(durableId => ({ id: durableId, type: 'picture', sourceId: durableId, durableId, box }))
  let sent: EditOp[] = []
  const slides = ['s_1', 's_2'].map(id => ({ id, version: 1 }))
  const { editor } = playDeck({ size: { cx: 12_192_000, cy: 6_858_000 }, slides } as DeckState, {
    readSlides: async ([id]) => [{ id: id!, version: 1, drawing: JSON.stringify({ nodes, widthPx: 1280, heightPx: 720, scale: 1 }) }],
    edit: async ({ ops }) => {
      sent.push(...ops)
      return { applied: true }
    },
  })
  const picture = async () => ({ name: 'logo', ext: 'png', bytes: new Uint8Array() })
  for (const [op, change] of [
    ['setTransform', () => moveSelected(editor, () => ({ box: { ...box, x: 0 } }))],
    ['setTransform', () => align(editor, 'right')],
    ['setShadow', () => changeSelected(editor, (found, { id }) => ({ op: 'setShadow', ...targetOf(id, found) }))],
    ['replacePicture', () => replaceSelectedPicture({ editor } as SlidesDesk, picture())],
    ['setImageFill', () => fillSelected(editor, { kind: 'image', picture: picture() })],
  ] as const) {
    // The user goes on in two ways: to another element of the same slide, and to another slide.
    for (const goOn of [() => editor.select(['e_2']), () => editor.showSlide('s_2')]) {
      editor.showSlide('s_1')
      await expect.poll(() => editor.shown).toBeDefined()
      editor.select(['e_1'])
      sent = []
      // Not awaited, so that `goOn` runs before the change can be finished. The target must have
      // been settled by then.
      const done = change()
      goOn()
      await done
      expect(sent).toMatchObject([{ op, target: { slide: 's_1', el: 'e_1' } }])
    }
  }
})

test('slides are pasted in another look only as long as nothing was written since, which would be undone', async () => {
  const deckAt = (state: number) => ({ state, slides: [{ id: 's_1', version: state }] }) as DeckState
  const steps: (string | undefined)[] = []
  const { editor, tell } = playDeck(deckAt(1), {
    edit: async ({ step }) => {
      steps.push(step)
      tell(deckAt(editor.snapshot.deck.state + 1))
      return { applied: true }
    },
    // Undoes a step only if it was the last one written, as `undoLast` expects of the host.
    undo: async step => steps.at(-1) === step && steps.pop() !== undefined,
  })
  const pasted = await pasteSlides(editor, [{} as SlideBundle])
  // Not awaited either: it stands in the queue ahead of what `pasteAgain` does. The paste is then
  // no longer the last step, and both entries have to stay.
  void editor.edit([{ op: 'setText' }])
  expect([await pasteAgain(editor, pasted!, 'source'), steps]).toEqual([undefined, [pasted!.step, undefined]])
  const last = await pasteSlides(editor, [{} as SlideBundle])
  const again = await pasteAgain(editor, last!, 'source')
  // Here nothing came between. The step of the second paste is gone, and that of the new one
  // stands in its place.
  expect([again?.mode, steps]).toEqual(['source', [pasted!.step, undefined, again?.step]])
})

test('the first slide of a section that is cut comes back into it, and the last one of another into that', async () => {
  const slides = ['a', 'b', 'c', 'd'].map(id => ({ id, version: 1 }))
  const sections = [
    { id: '1', slideIds: ['a', 'b'] },
    { id: '2', slideIds: ['c', 'd'] },
  ]
  const { editor } = playDeck({ slides, sections } as DeckState, {
    edit: async ({ ops }) => {
      sent.push(...ops)
      return { applied: true }
    },
  })
  const sent: EditOp[] = []
  // The fake never changes the deck, so both cuts see all four slides. Behind b begins another
  // section, so its place is before c but outside the section of c. The place of c is the first
  // one in the section of d.
  expect(await cutSlides(editor, ['b'])).toEqual({ slideId: 'c', side: 'before' })
  expect(await cutSlides(editor, ['c'])).toEqual({ slideId: 'd', side: 'first' })
  sent.length = 0
  editor.showSlide('d')
  await pasteSlides(editor, [{} as SlideBundle], 'deck', 'first')
  // The new slide is pasted behind d, which is at index 3, and d is then moved behind it: a b c d
  // new becomes a b c new d. That way it arrives next to a slide of its own section.
  expect(sent).toMatchObject([
    { op: 'pasteSlide', afterIndex: 3 },
    { op: 'moveSlide', target: { slide: 'd' }, to: 4 },
  ])
})

test('behind a title slide comes one for text, also where the title slide is called a text', async () => {
  // The cover has the same `layoutType` as the text layout, and only its placeholders tell them
  // apart. Behind it comes `content`, while a slide with the text layout is followed by another of
  // its kind.
  const layouts = [
    { path: 'cover', layoutType: 'tx', placeholders: [{ type: 'title' }, { type: 'subTitle' }] },
    { path: 'text', layoutType: 'tx', placeholders: [{ type: 'title' }, { type: 'body' }] },
    { path: 'content', layoutType: 'obj', placeholders: [{ type: 'title' }, { type: '' }] },
  ] as OfferedLayout[]
  const added: unknown[] = []
  for (const layoutPath of ['cover', 'text']) {
    const { editor } = playDeck({ slides: [{ id: 'a', version: 1 }] } as DeckState, {
      readSlides: async ([id]) => [{ id: id!, version: 1, drawing: '{"nodes":[{}]}' }],
      readLayouts: async () => layouts,
      readSlideDetails: async () => ({ layoutPath }) as SlideDetails,
      edit: async ({ ops }) => {
        added.push(...ops.map(op => op.layoutPath))
        return { applied: true }
      },
    })
    await expect.poll(() => editor.shown).toBeDefined()
    await addSlide(editor)
  }
  expect(added).toEqual(['content', 'text'])
})

test('a slide that is moved behind another move comes to its place in the new order', async () => {
  let order = ['a', 'b', 'c', 'd']
  const moved: string[] = []
  const deck = () => ({ slides: order.map(id => ({ id, version: 1 })) }) as DeckState
  const { editor, tell } = playDeck(deck(), {
    readSlides: async ids => ids.map(id => ({ id, version: 1, drawing: '{"nodes":[]}' })),
    edit: async ({ ops }) => {
      for (const { target, to } of ops) {
        const { slide } = target as { slide: string }
        moved.push(slide)
        // `to` counts in the list from which the slide has already been taken out.
        order = order.filter(id => id !== slide).toSpliced(to as number, 0, slide)
      }
      tell(deck())
      return { applied: true }
    },
  })
  // Works out the order from the slides it is given, so a second move goes on from where the first
  // one ended.
  const down = (moved: string) => (slides: readonly string[]) => {
    const others = slides.filter(id => id !== moved)
    return others.toSpliced(slides.indexOf(moved) + 1, 0, moved)
  }
  const toEnd = (slides: readonly string[]) => [...slides.slice(1), slides[0]!]
  // All three are asked for at once. In turn they give a c b d, then a c d b, then c d b a. Had
  // the second been made of the first order, b would have moved only one place.
  await Promise.all([moveSlides(editor, down('b'), ['b']), moveSlides(editor, down('b'), ['b']), moveSlides(editor, toEnd, ['a'])])
  expect([order, moved]).toEqual([
    ['c', 'd', 'b', 'a'],
    ['b', 'b', 'a'],
  ])
  // Only what was moved is, and not what it changes places with: that stays in its section.
  await moveSlides(editor, () => ['d', 'c', 'b', 'a'], ['c'])
  // Moving d alone would give the same order, but d was not asked for. Instead b goes first, to b
  // d c a, and then c, to c b d a.
  await moveSlides(editor, () => ['c', 'b', 'd', 'a'], ['c', 'b'])
  expect([order, moved]).toEqual([
    ['c', 'b', 'd', 'a'],
    ['b', 'b', 'a', 'c', 'b', 'c'],
  ])
})
