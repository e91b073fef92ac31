/*
 * Checks that new shapes, groups, pictures and media read back as what they were made of, and that
 * deleting them takes along what only they needed. An element is added to a small deck, the slide
 * is written and parsed again, and the fresh records are compared with the options. Ids and file
 * names in the expectations follow from what the slide and the package held before. Reading back
 * is not enough, so the saved package is searched for problems as well.
 */
import { expect, test } from 'vitest'
import { deckProblems } from '../../../../test/fakes/deck-problems'
import { pptxBytes, shapeXml } from '../../../../test/fakes/pptx'
import type { OpenedDeck, SlideElement } from '../../model'
import { openPptx } from '../../reader'
import { getSlideAnimations, setSlideAnimations } from '../animations/animations'
import { materializeSlide } from '../materialize'
import { savePptx } from '../save-pptx'
import { deleteElement } from './delete-element'
import { buildGrpSpXml, calcBoundingBox } from './groups'
import { addMedia, addModel3d } from './media'
import { addPicture } from './pictures'
import { addElement, type AddElementOptions } from './shapes'

/**
 * Four different numbers, so that two that are swapped would show.
 */
const OFFSET = { x: 10, y: 20, cx: 300, cy: 400 }
/**
 * These bytes are no real picture or film; only the extension decides how they are stored.
 */
const BYTES = new Uint8Array([1, 2, 3])

const deckOf = async (...slides: string[]): Promise<OpenedDeck> => openPptx(await pptxBytes({ slides }))

/**
 * In the order in which the parts were put into the package, which the expectations below rely on.
 */
const partsOf = ({ archive }: OpenedDeck, folder = 'ppt/media/'): string[] =>
  [...archive.entries.keys()].filter(path => path.startsWith(folder))

test('new shapes read as what they were made of', async () => {
  // The width is no whole number on purpose: 100.4 is expected back as 100.
  const stroke = { color: '#FF000080', widthEmu: 100.4 }
  const red = { fill: { type: 'solid', color: '#FF0000' }, width: 100 }
  const paragraphs = [{ runs: [{ text: 'a < b', bold: true }] }]
  // Each case pairs options with the record they should read back as. The names end in 8 since the
  // slide already has a shape with id 7. The double arrow is given no stroke and comes out 12,700
  // EMU wide, which is one point.
  for (const [options, expected] of [
    [{ kind: 'textbox' }, { type: 'text', name: 'TextBox 8', txBox: true, text: { paragraphs: [{ runs: [{ text: '' }] }] } }],
    [
      { kind: 'star5', paragraphs, fillColor: '#00FF0080', stroke, bodyPr: { anchor: 'ctr', insetsEmu: { l: 1, t: 2, r: 3, b: 4 } } },
      {
        type: 'shape',
        name: 'Shape 8',
        presetGeometry: 'star5',
        fill: { type: 'solid', color: '#00FF0080' },
        stroke: red,
        text: { anchor: 'middle', insets: { l: 1, t: 2, r: 3, b: 4 }, paragraphs: [{ runs: [{ text: 'a < b', bold: true }] }] },
      },
    ],
    [{ kind: 'lineArrowDouble' }, { name: 'Straight Connector 8', stroke: { width: 12_700, headEnd: { type: 'triangle' }, tailEnd: {} } }],
    [
      { kind: 'lineBent', stroke },
      { name: 'Elbow Connector 8', presetGeometry: 'bentConnector3', stroke: red },
    ],
  ] satisfies [Omit<AddElementOptions, 'offset'>, object][]) {
    const opened = await deckOf(shapeXml({ id: 7 }))
    // This record is made without reading any XML. Its type has to agree with the one that the
    // parser finds afterwards.
    const provisional = addElement(opened.deck.slides[0]!, { ...options, offset: OFFSET })
    const added = materializeSlide(opened, 0)!.elements[1]!
    expect(added).toMatchObject({ ...expected, transform: { offset: OFFSET } })
    expect(added.type).toBe(provisional.type)
    // The kind is the message of the assertion, so that a failure tells which case it was.
    expect(await deckProblems(await savePptx(opened)), options.kind).toEqual([])
  }
})

test('a group keeps its children where they were', async () => {
  const opened = await deckOf('')
  const slide = opened.deck.slides[0]!
  const boxes = [
    { x: 0, y: 0, cx: 100, cy: 100 },
    { x: 50, y: 200, cx: 100, cy: 100 },
  ]
  const children = boxes.map(offset => addElement(slide, { kind: 'rect', offset }))
  const box = calcBoundingBox(children)
  // The right edges are 100 and 150, the lower ones 100 and 300; the box spans from 0 to the
  // larger of each.
  expect(box).toEqual({ x: 0, y: 0, cx: 150, cy: 300 })
  // Built while the children are still on the slide, so their ids 2 and 3 count as taken and the
  // group becomes number 4.
  const originalXml = buildGrpSpXml(slide, box, children.map(({ anchor }) => anchor.originalXml).join(''))
  // The record of the first child is borrowed for the group. Its type is wrong until the slide is
  // read again, but the XML in its anchor is what counts.
  slide.elements = [{ ...children[0]!, anchor: { originalXml } }]
  // The inner and the outer box are the same, so the children are neither moved nor scaled.
  expect(materializeSlide(opened, 0)!.elements).toMatchObject([
    { type: 'group', name: 'Group 4', childOffset: box, transform: { offset: box } },
  ])
  expect(await deckProblems(await savePptx(opened))).toEqual([])
})

test('pictures and media come with their files, and go with them', async () => {
  // Each case gives a way to add something, the record expected, and the files in the order they
  // are stored. Capital extensions come out in lower case, and a film and its poster share one
  // count: 1 and 2.
  for (const [add, expected, parts] of [
    [
      opened => addPicture(opened, opened.deck.slides[0]!, { bytes: BYTES, ext: 'JPG', offset: OFFSET, descr: '"a"' }),
      { type: 'picture', name: 'Picture 2', descr: '"a"', mediaRef: 'ppt/media/image1.jpg' },
      ['image1.jpg'],
    ],
    [
      opened => addMedia(opened, 0, { kind: 'video', bytes: BYTES, ext: 'MP4', offset: OFFSET }),
      { name: 'Video 2', media: { kind: 'video', target: 'ppt/media/media1.mp4' }, mediaRef: 'ppt/media/image2.png' },
      ['media1.mp4', 'image2.png'],
    ],
    [
      opened => addMedia(opened, 0, { kind: 'sound', bytes: BYTES, ext: 'mp3', offset: OFFSET, poster: { bytes: BYTES, ext: 'gif' } }),
      { name: 'Audio 2', media: { kind: 'audio', target: 'ppt/media/media1.mp3' }, mediaRef: 'ppt/media/image2.gif' },
      ['media1.mp3', 'image2.gif'],
    ],
    [
      opened => addModel3d(opened, 0, { bytes: BYTES, ext: 'glb', offset: OFFSET }),
      { name: '3D Model 2', descr: 'veltrane-3d:ppt/media/media1.glb', mediaRef: 'ppt/media/image2.png' },
      ['media1.glb', 'image2.png'],
    ],
  ] satisfies [(opened: OpenedDeck) => unknown, Partial<SlideElement>, string[]][]) {
    const opened = await deckOf('')
    add(opened)
    // A picture has only changed the records so far, while media were already written and read.
    // Doing it here for both gives current ids, which the deletion below needs.
    const slide = materializeSlide(opened, 0)!
    expect(slide.elements).toMatchObject([{ ...expected, transform: { offset: OFFSET } }])
    expect(partsOf(opened)).toEqual(parts.map(name => `ppt/media/${name}`))
    // Nothing but its picture's alternative text leads to a model.
    expect(await deckProblems(await savePptx(opened))).toEqual(
      parts[0]!.endsWith('glb') ? [`ppt/media/${parts[0]}: is reached by nothing`] : [],
    )
    // The poster and the file behind it both have to go, also for a model, which no relationship
    // leads to.
    expect(deleteElement(opened, slide, slide.elements[0]!.id)).toBe(true)
    expect(partsOf(opened)).toEqual([])
    expect(await deckProblems(await savePptx(opened))).toEqual([])
  }
  const opened = await deckOf('')
  expect(addPicture(opened, opened.deck.slides[0]!, { bytes: BYTES, ext: 'svg', offset: OFFSET })).toBeNull()
  expect(addMedia(opened, 1, { kind: 'video', bytes: BYTES, ext: 'mp4', offset: OFFSET })).toBeNull()
  // Neither the refused file type nor the missing slide has left a file behind.
  expect(partsOf(opened)).toEqual([])
})

test('an extension that is declared in capitals is not declared again', async () => {
  const bytes = await pptxBytes({ slides: [''], parts: { 'ppt/media/image1.JPG': BYTES }, types: {} })
  const opened = await openPptx(bytes)
  const types = opened.archive.readText('[Content_Types].xml')!
  // The package now declares the extension in capitals only, as some programs write it.
  opened.archive.writeText('[Content_Types].xml', types.replace('Extension="png"', 'Extension="JPG"'))
  addPicture(opened, opened.deck.slides[0]!, { bytes: BYTES, ext: 'jpg', offset: OFFSET })
  // Extensions are compared without regard to case in a package, so a second entry in small
  // letters would be a duplicate. The search ignores case to find either.
  expect(opened.archive.readText('[Content_Types].xml')!.match(/Extension="jpg"/gi)).toEqual(['Extension="JPG"'])
})

test('only what nobody else shows goes with an element', async () => {
  const opened = await deckOf(shapeXml({ id: 2 }), '')
  const [first, second] = opened.deck.slides
  addPicture(opened, first!, { bytes: BYTES, ext: 'png', offset: OFFSET })
  const copied = first!.elements[1]!
  // The copy has the same XML, thus the same id 3 and the same relationship as the picture.
  first!.elements.push({ ...copied, id: 'copy' })
  // With these relationships the second slide leads to the picture file too, though it has no
  // element for it.
  opened.archive.writeText('ppt/slides/_rels/slide2.xml.rels', opened.archive.readText('ppt/slides/_rels/slide1.xml.rels')!)
  setSlideAnimations(
    first!,
    [2, 3].map(spid => ({ spid, effect: 'fade', trigger: 'onClick', durationMs: 1, delayMs: 0 })),
  )

  deleteElement(opened, first!, 'copy')
  // The animation of 3 goes with the copy, as animations are found by the id in the XML, which
  // both share. That of shape 2 is untouched.
  expect(getSlideAnimations(first!).map(({ spid }) => spid)).toEqual([2])
  // The layout and the picture, which the first of the two still shows.
  expect(opened.archive.readRels(first!.path).size).toBe(2)
  deleteElement(opened, first!, copied.id)
  expect(opened.archive.readRels(first!.path).size).toBe(1)
  // The first slide has dropped its relationship, but the second still has one, so the file stays.
  expect(partsOf(opened)).toEqual(['ppt/media/image1.png'])
  expect(deleteElement(opened, second!, copied.id)).toBe(false)
})
