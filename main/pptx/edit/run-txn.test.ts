/*
 * Runs transactions against small decks built in memory and checks what they report and what they
 * leave behind. Each test opens its own deck, passes ops through the run helper, then compares the
 * result with the model, the package entries, or both. The first tests cover refusals, the undoing
 * of a failed script and the mode in which ops stand alone. The later ones edit a layout and
 * follow the change to the slides that use it.
 */
import { expect, test } from 'vitest'
import { deckProblems } from '../../../test/fakes/deck-problems'
import { pptxBytes, shapeXml } from '../../../test/fakes/pptx'
import type { OpenedDeck, PackageArchive } from '../model'
import { openPptx, parseSlideFromArchive, wasRead } from '../reader'
import { elementDurableId, getSlideNotes, savePptx } from '../writer'
import { OP_DOCS, runTxn, type EditOp, type TxnRequest, type TxnResult } from '.'

/**
 * Expected on the errors of a real run of ops, but not on those of a dry run.
 */
const NOTE = ' Nothing was applied (atomic) — fix this op and resend the whole transaction.'
const LAYOUT = 'ppt/slideLayouts/slideLayout1.xml'
/**
 * A fixed time, so that no result depends on when the tests run.
 */
const now = new Date(0)

/**
 * Every deck gets a layout with the shapes 7 and 8, which the tests address as e_7 and e_8. Each
 * argument holds the shapes of one slide.
 */
async function deck(...slides: string[]): Promise<OpenedDeck> {
  return openPptx(await pptxBytes({ slides, layout: { shapes: shapeXml({ id: 7 }) + shapeXml({ id: 8 }) } }))
}

/**
 * Takes unknown values so that malformed ops, such as a bare number, can be passed in despite the
 * types. The request is spread last and may override the time.
 */
function run(opened: OpenedDeck, ops: unknown[], request: Partial<TxnRequest> = {}): TxnResult {
  return runTxn(opened, { ops: ops as EditOp[], now, ...request })
}

/**
 * Latin-1 turns each byte into exactly one character, so binary parts are compared without loss
 * too. The strings are copies, which later changes to the entries cannot reach.
 */
function partsOf({ entries }: PackageArchive): Record<string, string> {
  return Object.fromEntries(Array.from(entries, ([path, bytes]) => [path, Buffer.from(bytes).toString('latin1')]))
}

// Among the cases, "toString" makes sure that a name inherited from Object.prototype does not pass
// for an op, and 1.5 that a slide index must be whole.
test('a refusal says what is there instead and how the op is used', async () => {
  const opened = await deck(shapeXml({ id: 4 }), '')
  const { id } = opened.deck.slides[0]!.elements[0]!
  for (const [op, error] of [
    [7, 'each op must be an object with an "op" name field.'],
    [{ op: 'toString' }, `unknown op "toString". Supported ops: [${Object.keys(OP_DOCS).join(', ')}].`],
    [
      { op: 'deleteElement' },
      'op "deleteElement" needs target.slide (a 0-based index or a durable "s_<n>" id; this deck has 2 slide(s)).\n' +
        'Usage: deleteElement {} — no fields besides target',
    ],
    [
      { op: 'setHidden', target: { slide: '1' } },
      'op "setHidden": no slide "1". Available: [s_1, s_2].\nUsage: setHidden {hidden:boolean}',
    ],
    [
      { op: 'setHidden', target: { slide: 1.5 } },
      'op "setHidden": slide index 1.5 is out of range (0-1).\nUsage: setHidden {hidden:boolean}',
    ],
    [
      { op: 'setHidden', target: { part: LAYOUT } },
      'op "setHidden" cannot target a master/layout part — address a slide via target.slide.\nUsage: setHidden {hidden:boolean}',
    ],
    [
      { op: 'deleteElement', target: { slide: 's_1', el: 'e_5' } },
      `op "deleteElement": no element "e_5" on slide 0. Available: [${id} (e_4)].\nUsage: deleteElement {} — no fields besides target`,
    ],
    [
      { op: 'deleteElement', target: { part: 'x', el: 'e_5' } },
      `op "deleteElement": no master/layout part "x". Available: [ppt/slideMasters/slideMaster1.xml, ${LAYOUT}].\n` +
        'Usage: deleteElement {} — no fields besides target',
    ],
  ] as const) {
    // Each op is refused both dry and for real, so nothing changes and one deck can serve all the
    // cases.
    expect(run(opened, [op], { dryRun: true })).toEqual({ applied: false, dryRun: true, plan: [], failures: [{ index: 0, op, error }] })
    expect(run(opened, [op]).failures).toEqual([{ index: 0, op, error: error + NOTE }])
  }
  // With no op to blame, the failure is put at index 0 with a made-up op, and the error carries no
  // note.
  expect(run(opened, []).failures).toEqual([{ index: 0, op: { op: '(none)' }, error: 'ops must be a non-empty array.' }])
  // The plan writes an "s" before the slide reference as given, so the durable id s_2 comes out as
  // "ss_2".
  expect(run(opened, [{ op: 'setNotes', target: { slide: 's_2' }, text: 'a' }], { dryRun: true }).plan).toEqual(['[0] setNotes ss_2'])
})

test('a script that fails half-way leaves presentation, masters and package as they were', async () => {
  const opened = await deck(shapeXml({ id: 4 }), shapeXml({ id: 4 }))
  const layout = parseSlideFromArchive(opened.archive, LAYOUT)!
  // A deep copy taken before the run; plain references would change along with the deck and the
  // comparison would prove nothing. Spreading first turns the deck, its slides and the layout into
  // plain objects, which structuredClone can copy.
  const before = structuredClone({
    deck: { ...opened.deck, slides: opened.deck.slides.map(slide => ({ ...slide })) },
    layout: { ...layout },
  })
  const parts = partsOf(opened.archive)
  // Used twice in the script. The first use removes the only element of the slide, so the second,
  // at index 3, finds none and lists nothing as available. By then the layout, the notes and the
  // slide have each had a change to undo.
  const deleteIt = { op: 'deleteElement', target: { slide: 0, el: 'e_4' } }
  const result = run(
    opened,
    [{ op: 'deleteElement', target: { part: LAYOUT, el: 'e_7' } }, { op: 'setNotes', target: { slide: 0 }, text: 'a' }, deleteIt, deleteIt],
    { parts: [[LAYOUT, layout]] },
  )
  expect(result).toEqual({
    applied: false,
    failures: [
      {
        index: 3,
        op: deleteIt,
        error: `op "deleteElement": no element "e_4" on slide 0. Available: [].${NOTE}\nUsage: deleteElement {} — no fields besides target`,
      },
    ],
  })
  expect(partsOf(opened.archive)).toEqual(parts)
  // The layout was handed in by the caller, so it has to be restored as well, not just the deck.
  expect({ deck: opened.deck, layout }).toEqual(before)
})

test('op by op, the others are applied', async () => {
  const opened = await deck(shapeXml({ id: 4 }))
  const deleteIt = { op: 'deleteElement', target: { slide: 0, el: 'e_4' } }
  const notes = { op: 'setNotes', target: { slide: 0 }, text: 'a' }
  // Ops 0 and 2 fail, one for its unknown name and one because its element is already gone. Ops 1
  // and 3 still count, so the notes are written after a failure.
  const { applied, records, failures } = run(opened, [{ op: 'none' }, deleteIt, deleteIt, notes], { isolation: 'per_op' })
  expect(applied).toBe(true)
  // Records hold only the ops that took effect, in the order of the script, each with the id of
  // its slide.
  expect(records).toEqual([
    { op: deleteIt, before: { type: 'shape' }, slideId: 's_1' },
    { op: notes, after: 'a', slideId: 's_1' },
  ])
  expect(failures?.map(({ index }) => index)).toEqual([0, 2])
  // Read from the package, which shows that the notes were written and not merely reported.
  expect(getSlideNotes(opened.archive, 'ppt/slides/slide1.xml')).toBe('a')
})

test('an edit of a layout reaches the package, and only slides that were shown are read again', async () => {
  const opened = await deck('', '')
  // The two decorations are the layout's shapes as the slide shows them.
  expect(opened.deck.slides[0]!.decorations).toHaveLength(2)
  const parts = new Map([[LAYOUT, parseSlideFromArchive(opened.archive, LAYOUT)!]])
  expect(run(opened, [{ op: 'deleteElement', target: { part: LAYOUT, el: 'e_7' } }], { parts }).applied).toBe(true)
  // Fetched from the map again after the run, so it is the caller's entry that must show the
  // deletion.
  expect(parts.get(LAYOUT)!.elements.map(elementDurableId)).toEqual(['e_8'])
  // Asked before the decorations are looked at again. Neither slide counts as read, although those
  // of the first were looked at before the edit.
  expect(opened.deck.slides.map(wasRead)).toEqual([false, false])
  expect(opened.deck.slides[0]!.decorations).toHaveLength(1)
})

test('a logo that comes onto a layout is on its slides, and is found there by its lasting name', async () => {
  const opened = await deck('', '')
  const offset = { x: 1, y: 2, cx: 30, cy: 40 }
  const pixel = 'data:image/gif;base64,R0lGODlhAQABAAAAACw='
  const { records } = run(opened, [{ op: 'addPicture', target: { part: LAYOUT }, bytes: pixel, ext: 'gif', offset }])
  // The layout is parsed anew from the archive, so the id reported as created must be one that can
  // be found again in the stored part.
  const names = parseSlideFromArchive(opened.archive, LAYOUT)!.elements.map(elementDurableId)
  expect(names.at(-1)).toBe(records![0]!.created![0])
  // Both slides must end with the picture, though the op named only the layout.
  expect(opened.deck.slides.map(({ decorations = [] }) => decorations.at(-1)?.type)).toEqual(['picture', 'picture'])
  // The deck is also saved and the resulting bytes are checked, which covers what the model alone
  // cannot show.
  expect(await deckProblems(await savePptx(opened))).toEqual([])
})

test('the look of a layout’s prompts becomes that of the texts in its placeholders', async () => {
  // Two paragraphs on two levels: lvl counts from 0, so "1" is the second. The slide's text below
  // has the same levels but no formatting of its own, so any look it shows must come from
  // elsewhere.
  const prompt = '<a:p><a:r><a:rPr lang="en-US"/><a:t>Write</a:t></a:r></a:p><a:p><a:pPr lvl="1"/><a:r><a:rPr/><a:t>More</a:t></a:r></a:p>'
  const written = '<a:p><a:r><a:t>One</a:t></a:r></a:p><a:p><a:pPr lvl="1"/><a:r><a:t>Two</a:t></a:r></a:p>'
  // Slide and layout use the same type and idx, which is what ties the two placeholders together.
  const placeholder = 'type="body" idx="1"'
  const opened = await openPptx(
    await pptxBytes({
      slides: [shapeXml({ placeholder, text: written })],
      layout: { shapes: shapeXml({ id: 7, placeholder, text: prompt }) },
    }),
  )
  const target = { part: LAYOUT, el: 'e_7' }
  const look = { bold: true, color: '#AA0000', fontFamily: 'Georgia' }
  // The first two ops format both prompts, and the third sets a size on the deeper one alone. Its
  // runs name their source paragraph and run, so the look given before can be carried over.
  const result = run(opened, [
    { op: 'setFont', target, font: look },
    { op: 'setParagraphFormat', target, format: { align: 'center', spaceBeforePt: 6 } },
    // Only the deeper level, as when its words are selected.
    {
      op: 'setText',
      target,
      paragraphs: [
        { srcPara: 0, runs: [{ text: 'Write', srcRun: 0 }] },
        { srcPara: 1, runs: [{ text: 'More', srcRun: 0, fontSize: 12 }] },
      ],
    },
  ])
  expect(result.failures).toBeUndefined()
  const [element] = opened.deck.slides[0]!.elements
  // An element of another type gives an empty list, over which the loop checks nothing. The last
  // expectation would still fail, since it wants two paragraphs.
  const paragraphs = element?.type === 'text' || element?.type === 'shape' ? element.text!.paragraphs : []
  for (const paragraph of paragraphs) {
    expect(paragraph).toMatchObject({ align: 'center', spaceBefore: 6 })
    expect(paragraph.runs[0]).toMatchObject(look)
  }
  // The size must reach the second level only; the first stays without one.
  expect(paragraphs.map(({ runs }) => runs[0]!.fontSize)).toEqual([undefined, 12])
})
