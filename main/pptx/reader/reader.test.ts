/*
 * Builds whole presentations in memory from short pieces of shape XML, opens them with openPptx
 * and checks the slides that come out. The helpers build on one another: slidesOf packs and opens
 * a deck, elementsOf gives it a single slide made of the shapes at hand, and paragraphOf goes on
 * to the first paragraph of the first element. What a test puts on the layout, on the master or
 * among the raw parts reaches the elements by inheritance, so many expected values come from there
 * and not from the slide. The cutting of a slide is also tested alone, with scanSlide on bare
 * text.
 */
import { expect, test } from 'vitest'
import { pptxBytes, shapeXml, slideXml, type TestDeck } from '../../../test/fakes/pptx'
import { openPptx, scanSlide, wasRead } from '.'
import { DeckError, type ShapeElement, type Slide, type SlideElement, type TableElement, type TextParagraph } from '../model'

async function slidesOf(deck: TestDeck): Promise<Slide[]> {
  return (await openPptx(await pptxBytes(deck))).deck.slides
}

async function elementsOf(shapes: string, deck: TestDeck = {}): Promise<SlideElement[]> {
  // The slides come after the spread, so they replace those a caller may have put in the deck,
  // while its layout, master and parts are kept.
  return (await slidesOf({ ...deck, slides: [shapes] }))[0]!.elements
}

async function paragraphOf(shape: string, deck?: TestDeck): Promise<TextParagraph> {
  const [element] = await elementsOf(shape, deck)
  // An element without text makes this throw, so a shape that was not read as expected fails here
  // and not in a later comparison.
  return (element as Extract<SlideElement, { text?: unknown }>).text!.paragraphs[0]!
}

const box = (x: number, y: number, cx: number, cy: number): string =>
  `<a:xfrm><a:off x="${x}" y="${y}"/><a:ext cx="${cx}" cy="${cy}"/></a:xfrm>`

test('a slide is cut into its shapes and what stands between them', () => {
  // The second shape has a > inside an attribute value. A scan that took it for the end of the tag
  // would lose count of where the shape ends.
  const [first, second] = [shapeXml({ id: 2 }), '<p:sp><p:spPr a=">"/></p:sp>']
  // What stands before the first shape belongs to the prefix, and what follows the last one, here
  // a single space, to the suffix. The p:sp inside the comment must not count as a shape: it is
  // part of the gap after the first one, together with the unknown p:other.
  const xml = slideXml('sld', { shapes: `<p:contentPart/>${first}\n<!-- <p:sp/> --><p:other/>${second}<p:pic/> ` })
  const { elements, bodyPrefix, bodySuffix } = scanSlide(xml)
  expect(elements.map(({ start, end, gapAfter }) => [xml.slice(start, end), gapAfter])).toEqual([
    [first, '\n<!-- <p:sp/> --><p:other/>'],
    [second, undefined],
    ['<p:pic/>', undefined],
  ])
  expect(bodyPrefix.endsWith('<p:contentPart/>')).toBe(true)
  expect(bodySuffix).toBe(' </p:spTree></p:cSld></p:sld>')
  // A slide without shapes still has to be divided into prefix and suffix, as the two are what its
  // text is put together from when there are no elements between them.
  const empty = scanSlide(slideXml('sld', {}))
  expect([empty.elements, empty.bodySuffix]).toEqual([[], '</p:spTree></p:cSld></p:sld>'])
})

test('a presentation that cannot be cut, or has no slides to find, is refused with a code', async () => {
  // The parts replace those that the fake deck would have written. The first row spoils both
  // slides, one without a body and one with the wrong root; the last leaves the slides whole but
  // takes away the relationships that lead to them. The two in between have a wrong root and a
  // root that is not closed.
  for (const [parts, message] of [
    [{ 'ppt/slides/slide1.xml': '<p:sld/>', 'ppt/slides/slide2.xml': '<p:spTree/>' }, 'pptx: none of 2 slides can be found'],
    [{ 'ppt/presentation.xml': '<p:other/>' }, 'pptx: malformed presentation.xml'],
    [{ 'ppt/presentation.xml': '<p:presentation>' }, 'pptx: malformed presentation.xml'],
    [{ 'ppt/_rels/presentation.xml.rels': '<Relationships/>' }, 'pptx: none of 2 slides can be found'],
  ] as const) {
    // The rejection is turned into a value so that both its class and its message can be checked.
    // Should the deck open after all, the value is a list of slides and the class check fails.
    const error = await slidesOf({ slides: ['', ''], parts }).catch((thrown: unknown) => thrown)
    expect(error, message).toBeInstanceOf(DeckError)
    expect((error as DeckError).message).toBe(message)
  }
})

test('a package that would fill the memory is refused before it is unpacked', async () => {
  const bytes = await pptxBytes({ slides: [''] })
  // The end record of a zip file without a comment is its last 22 bytes, and the offset of the
  // directory stands 16 bytes into it, so 6 before the end. In an entry of the directory the
  // unpacked size stands at byte 24. The view has to begin at byteOffset, since the bytes may lie
  // inside a larger buffer.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  // The size that the directory declares for its first part.
  view.setUint32(view.getUint32(bytes.length - 6, true) + 24, 2 ** 31, true)
  await expect(openPptx(bytes)).rejects.toMatchObject({ code: 'part-too-large' })
})

// If it grew with the square of their length, it would be more than the test has.
test('hostile slides take no more time than their length', async () => {
  const group = (content: string): string => `<p:grpSp><p:grpSpPr/>${content}</p:grpSp>`
  let nested = shapeXml({ text: '<a:p/>' })
  // The shape ends up inside 900 groups, so a reader that went through the whole content again at
  // each level would do the work 900 times over.
  for (let depth = 0; depth < 900; depth++) nested = group(nested)
  // The same 5,000 placeholders stand on the slide and on the layout. Looking through the layout's
  // list for each one of the slide would take up to 25 million steps.
  const placeholders = shapeXml({ placeholder: 'idx="7"', spPr: '<a:xfrm/>', text: '<a:p/>' }).repeat(5_000)
  for (const [shapes, count] of [
    [nested, 1],
    [placeholders, 5_000],
    [`<p:sp a="${'<'.repeat(2_000_000)}"/>`, 1],
    [`<p:sp>${'<a:p b="'.repeat(500_000)}</p:sp>`, 1],
  ] as const) {
    // The last two rows aim at the search for the end of a tag: two million < signs within one
    // attribute value, and half a million tags whose quotes do not pair up as they should. Even
    // these must come out as one element, not as none or as many.
    const [slide] = await slidesOf({ slides: [shapes], layout: { shapes: placeholders } })
    expect(slide!.elements).toHaveLength(count)
  }
})

test('slides are read when somebody looks into them, and what they refer to then counts', async () => {
  const slides = await slidesOf({ slides: [shapeXml({}), shapeXml({})] })
  expect(slides.map(wasRead)).toEqual([false, false])
  // The spread takes the value of each property of the slide, so a copy counts as a look into it
  // just as a direct access does. The first slide is left alone and must stay unread.
  expect({ ...slides[1]! }.elements).toHaveLength(1)
  expect(slides.map(wasRead)).toEqual([false, true])
})

test('an element that cannot be read stays, and is not taken for another', async () => {
  // Two thousand levels are more than the parser accepts. Its XmlError is caught for this one
  // shape, which becomes a passthrough, and the two shapes after it are read as usual.
  const deep = `<p:sp>${'<a:p>'.repeat(2_000)}${'</a:p>'.repeat(2_000)}</p:sp>`
  const elements = await elementsOf(`${deep}<p:sp/>${shapeXml({ id: 7 })}`)
  expect(elements.map(({ type }) => type)).toEqual(['passthrough', 'shape', 'shape'])
  // The original text has to be kept to the letter, as it is what gets written back for an element
  // that was not understood.
  expect(elements[0]!.anchor.originalXml).toBe(deep)
})

test('a placeholder takes its box, its text style and its fill from its own on the layout, and from its kind on the master', async () => {
  // Both the layout and the master state their properties for the first level, so that the nearer
  // one can be seen to win where both speak of the same thing.
  const level = (properties: string): string => `<a:bodyPr/><a:lstStyle><a:lvl1pPr>${properties}</a:lvl1pPr></a:lstStyle><a:p/>`
  const deck: TestDeck = {
    layout: {
      shapes:
        shapeXml({ placeholder: 'type="title"', spPr: box(1, 2, 3, 4), text: level('<a:lnSpc><a:spcPct val="90000"/></a:lnSpc>') }) +
        shapeXml({ placeholder: 'type="dt" idx="10"', spPr: box(5, 6, 7, 8), text: '<a:bodyPr lIns="0" anchor="b"/><a:p/>' }) +
        shapeXml({ placeholder: 'idx="1"', text: '<a:bodyPr lIns="9" anchor="ctr"/><a:p/>' }),
    },
    master: {
      shapes: shapeXml({
        placeholder: 'type="title"',
        spPr: '<a:solidFill><a:schemeClr val="accent2"/></a:solidFill>',
        text: level('<a:lnSpc><a:spcPts val="1800"/></a:lnSpc><a:defRPr sz="4400" b="1"/>'),
      }),
      end: '<p:txStyles><p:titleStyle><a:lvl1pPr algn="ctr"><a:defRPr sz="100"><a:latin typeface="+mj-lt"/></a:defRPr></a:lvl1pPr></p:titleStyle></p:txStyles>',
    },
  }
  // A ctrTitle finds the placeholder of type title. The second shape gives a number but no type,
  // which makes it a body, so it must pass by the date that has number 10 too and take its text
  // properties from the body numbered 1.
  const [title, other] = await elementsOf(
    shapeXml({ placeholder: 'type="ctrTitle"', text: '<a:p><a:pPr lvl="2"/><a:r><a:t>x</a:t></a:r></a:p>' }) +
      shapeXml({ placeholder: 'idx="10"', text: '<a:bodyPr tIns="1"/><a:p/>' }),
    deck,
  )
  // The box is the layout's, while the fill, which the layout does not state, is accent2 from the
  // master.
  expect(title).toMatchObject({ type: 'text', transform: { offset: { x: 1, y: 2, cx: 3, cy: 4 } }, fill: { color: '#ED7D31' } })
  const [paragraph] = (title as Extract<SlideElement, { text?: unknown }>).text!.paragraphs
  // The layout's 90000 is 90 percent and wins over the master's 1800, which is an exact height;
  // keeping both would give the line two heights, so lineExact must be absent. The level is stated
  // by the paragraph, yet pPrExplicit stays empty.
  expect(paragraph).toMatchObject({ align: 'center', level: 2, lineHeight: 90, pPrExplicit: {} })
  expect(paragraph).not.toHaveProperty('lineExact')
  // The size is 4400 in hundredths of a point, from the master's placeholder, and wins over the
  // 100 in the title style. The typeface is stated in the title style alone and still comes
  // through. Size and weight are marked as implicit because the run itself says neither.
  expect(paragraph!.runs).toMatchObject([{ fontSize: 44, fontSizeImplicit: true, bold: true, boldImplicit: true, fontFamily: 'Head' }])
  // The layout's date has the same number, and the text beside it says how text stands in it.
  expect(other).toMatchObject({
    placeholder: 'body',
    transform: { offset: { x: 0 } },
    text: { anchor: 'middle', insets: { l: 9, t: 1, r: 91_440, b: 45_720 } },
  })
})

test('a text looks like the master text, however its number and its neighbours are', async () => {
  const looks = (size: number, more = ''): string =>
    `<a:bodyPr ${more}/><a:lstStyle><a:lvl1pPr><a:defRPr sz="${size}" b="1"/></a:lvl1pPr></a:lstStyle><a:p/>`
  // The master's date has number 2, the same as the second text on the slide. If numbers were
  // matched without regard to kind, that text would be bold and 12 points high.
  const deck: TestDeck = {
    layout: {
      shapes:
        shapeXml({ placeholder: 'type="body" idx="1"', text: looks(2400, 'anchor="b"') }) + shapeXml({ placeholder: 'sz="half" idx="2"' }),
    },
    master: {
      shapes:
        shapeXml({ placeholder: 'type="body" idx="1"', text: '<a:p/>' }) +
        shapeXml({ placeholder: 'type="dt" idx="2"', text: looks(1200) }),
      end: '<p:txStyles><p:bodyStyle><a:lvl1pPr><a:defRPr sz="3200"/></a:lvl1pPr><a:lvl2pPr><a:defRPr sz="2800"/></a:lvl2pPr></p:bodyStyle></p:txStyles>',
    },
  }
  // The second paragraph is at level 1, counted from 0, and so takes its looks from lvl2pPr.
  const text = '<a:p><a:r><a:t>x</a:t></a:r></a:p><a:p><a:pPr lvl="1"/><a:r><a:t>x</a:t></a:r></a:p>'
  const shown = await elementsOf(
    shapeXml({ placeholder: 'type="body" idx="1"', text }) + shapeXml({ placeholder: 'sz="half" idx="2"', text }),
    deck,
  )
  const read = shown.map(element => {
    const { anchor, paragraphs } = (element as ShapeElement).text!
    return [anchor, ...paragraphs.map(({ runs }) => [runs[0]!.fontSize, runs[0]!.bold])]
  })
  // The layout restyles the first level alone: there the text is 24 and bold, while its second
  // level falls through to the master's 28. The other text has an empty placeholder on the layout
  // and gets 32 and 28, both from the master's body style.
  expect(read).toEqual([
    ['bottom', [24, true], [28, false]],
    [undefined, [32, false], [28, false]],
  ])
})

test("text that is no placeholder looks as the presentation's defaults say, in shapes and cells alike", async () => {
  const style = '<a:defRPr sz="2400"><a:solidFill><a:schemeClr val="tx1"/></a:solidFill></a:defRPr>'
  // The text of the presentation is taken from a deck that was opened for this purpose, and the
  // defaults are put in before its closing tag. Its list of slides stays as it was, so the slide
  // can still be found.
  const presentation = (await openPptx(await pptxBytes({ slides: [''] }))).archive.readText('ppt/presentation.xml')!
  const parts = {
    'ppt/presentation.xml': presentation.replace(
      '</p:presentation>',
      `<p:defaultTextStyle><a:lvl1pPr>${style}</a:lvl1pPr></p:defaultTextStyle></p:presentation>`,
    ),
  }
  const text = '<a:p><a:r><a:t>x</a:t></a:r></a:p>'
  const table =
    '<p:graphicFrame><a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/table"><a:tbl><a:tblGrid><a:gridCol w="9"/></a:tblGrid>' +
    `<a:tr h="9"><a:tc><a:txBody><a:bodyPr/>${text}</a:txBody></a:tc></a:tr></a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
  const [shape, cells] = await elementsOf(shapeXml({ spPr: '<a:prstGeom prst="rect"/>', text }) + table, { parts })
  const bodies = [(shape as ShapeElement).text, (cells as TableElement).rows[0]![0]!.text]
  // Without the defaults neither body would state a size or a colour. The colour tx1 goes through
  // the theme and comes out as #111111.
  for (const body of bodies) expect(body!.paragraphs[0]!.runs[0]).toMatchObject({ fontSize: 24, color: '#111111' })
})

test('percentages count alike in both forms of the format', async () => {
  const shape = (spacing: string, light: string): string =>
    shapeXml({
      text:
        `<a:p><a:pPr><a:lnSpc><a:spcPct val="${spacing}"/></a:lnSpc></a:pPr><a:r><a:rPr><a:solidFill><a:schemeClr val="accent1">` +
        `<a:lumMod val="${light}"/></a:schemeClr></a:solidFill></a:rPr><a:t>x</a:t></a:r></a:p>`,
    })
  // The first form counts in thousandths of a percent, so 90000 and 90% are the same, as are 75000
  // and 75%.
  const shown = [await paragraphOf(shape('90000', '75000')), await paragraphOf(shape('90%', '75%'))]
  const [one, other] = shown.map(({ lineHeight, runs }) => [lineHeight, runs[0]!.color])
  expect(other).toEqual(one)
  // Two results that are equally wrong, or both absent, would pass the comparison above, so one
  // value is checked by itself.
  expect(one![0]).toBe(90)
})

test('runs, breaks and fields keep their order, and each run tells what it states itself', async () => {
  // The properties bring along the > that ends the opening tag, so that attributes can stand
  // before it and child elements after it.
  const run = (properties: string, text: string): string => `<a:r><a:rPr ${properties}</a:rPr><a:t>${text}</a:t></a:r>`
  const link = (id: string): string => `<a:hlinkClick r:id="${id}" action="ppaction://x"/>`
  const text =
    '<a:p>' +
    run('b="1">', ' a &amp;#169; &#169;') +
    '<a:br><a:rPr sz="900"/></a:br>' +
    '<a:fld id="{1}" type="slidenum"><a:rPr/><a:t>7</a:t></a:fld>' +
    run(`u="none"><a:solidFill><a:srgbClr val="ff0000"/></a:solidFill>`, 'red') +
    run(`><a:solidFill><a:schemeClr val="accent1"><a:lumMod val="75000"/></a:schemeClr></a:solidFill>`, 'blue') +
    run(`>${link('rId2')}`, 'link') +
    run(`>${link('')}`, 'next') +
    '</a:p>'
  const { runs } = await paragraphOf(shapeXml({ text }), {})
  const marks = { boldImplicit: true, italicImplicit: true, fontImplicit: true, fontSizeImplicit: true }
  const plain = { bold: false, italic: false, fontFamily: 'Text', ...marks }
  // The first run states that it is bold and nothing else, so it loses this one mark and keeps the
  // other three.
  const { boldImplicit: _, ...boldMarks } = marks
  // The source of a run is left out of the comparison. A colour from the theme is given twice,
  // once worked out, where #4472C4 at 75 percent luminance is #2F5597, and once as its element, so
  // that it can be written back without losing its tie to the theme. The plain red has no such
  // element.
  expect(runs.map(({ source: _source, ...run }) => run)).toEqual([
    { text: ' a &#169; ©', bold: true, italic: false, fontFamily: 'Text', ...boldMarks },
    { text: '\n', ...plain },
    { text: '7', ...plain, field: 'slidenum', fieldId: '{1}' },
    { text: 'red', ...plain, color: '#FF0000', underlineExplicitNone: true },
    {
      text: 'blue',
      ...plain,
      color: '#2F5597',
      colorFollowsTheme: true,
      colorNodeXml: '<a:schemeClr val="accent1"><a:lumMod val="75000"/></a:schemeClr>',
    },
    { text: 'link', ...plain, hyperlinkRId: 'rId2', hyperlinkAction: 'ppaction://x' },
    { text: 'next', ...plain, hyperlinkRId: '', hyperlinkAction: 'ppaction://x' },
  ])
})

test('an empty paragraph keeps the size of its end, else that of its level', async () => {
  const style = '<a:lstStyle><a:lvl1pPr><a:defRPr sz="3200"/></a:lvl1pPr></a:lstStyle>'
  for (const [end, size] of [
    ['<a:endParaRPr sz="2400"/>', { fontSize: 24 }],
    ['', { fontSize: 32, fontSizeImplicit: true }],
  ] as const) {
    const { runs } = await paragraphOf(shapeXml({ text: `<a:bodyPr/>${style}<a:p>${end}</a:p>` }))
    expect(runs).toMatchObject([{ text: '', ...size }])
    // toMatchObject lets extra properties pass, so a size that the paragraph states itself could
    // be marked as implicit unnoticed. This compares the presence of the mark.
    expect('fontSizeImplicit' in runs[0]!).toBe('fontSizeImplicit' in size)
  }
})

test('a paragraph begins at the right where its level or it itself says so, and nobody says that of one from left to right', async () => {
  // False and undefined differ on purpose: false overrules a level that runs from the right, and
  // undefined says that nobody asked for it. The last row states 0 on the level and still expects
  // undefined.
  for (const [level, own, expected] of [
    ['1', '', true],
    ['1', 'rtl="0"', false],
    ['0', 'rtl="1"', true],
    ['0', '', undefined],
  ] as const) {
    const text = `<a:bodyPr/><a:lstStyle><a:lvl1pPr rtl="${level}"/></a:lstStyle><a:p><a:pPr ${own}/></a:p>`
    expect((await paragraphOf(shapeXml({ text }))).rtl).toBe(expected)
  }
})

test('a text runs as its layout wants it, or as it says itself', async () => {
  const ph = (bodyPr: string, idx = 1): string => shapeXml({ placeholder: `idx="${idx}"`, text: `${bodyPr}<a:p/>` })
  const { deck } = await openPptx(
    await pptxBytes({
      slides: [
        ph('<a:bodyPr/>') +
          ph('<a:bodyPr vert="horz"/>') +
          ph('<a:bodyPr vert="vert270"/>') +
          shapeXml({ text: '<a:bodyPr rot="5400000"/><a:p/>' }),
      ],
      layout: { shapes: ph('<a:bodyPr vert="eaVert"/>') },
    }),
  )
  // The first text takes the layout's direction. The second says horz, which overrules the layout
  // and is then told by leaving the direction out. The last is no placeholder, and its rotation of
  // 5400000, a quarter turn, is read as vert.
  expect(deck.slides[0]!.elements.map(el => 'text' in el && el.text?.vert)).toEqual(['eaVert', undefined, 'vert270', 'vert'])
})

test('a picture in the place of a bullet is found by whoever names it, and is a point where it is missing', async () => {
  const blip = '<a:buBlip><a:blip r:embed="rId2"/></a:buBlip>'
  const item = (pPr: string): string => `<a:p><a:pPr>${pPr}</a:pPr><a:r><a:t>x</a:t></a:r></a:p>`
  // The slide and its layout each have a picture under the same relationship id. An id has a
  // meaning within its own part alone, so the one stated by the layout must be looked up there,
  // even when a paragraph of the slide inherits it.
  const rels = (name: string) => [{ kind: 'image', target: `../media/${name}.png` }]
  // The three paragraphs state the picture themselves, inherit it, and name an id that leads
  // nowhere.
  const { deck } = await openPptx(
    await pptxBytes({
      slides: [
        { shapes: shapeXml({ placeholder: 'idx="1"', text: item(blip) + item('') + item(blip.replace('2', '9')) }), rels: rels('own') },
      ],
      layout: {
        shapes: shapeXml({ placeholder: 'idx="1"', text: `<a:bodyPr/><a:lstStyle><a:lvl1pPr>${blip}</a:lvl1pPr></a:lstStyle><a:p/>` }),
        rels: rels('layout'),
      },
      parts: { 'ppt/media/own.png': new Uint8Array(1), 'ppt/media/layout.png': new Uint8Array(1) },
    }),
  )
  const point = { type: 'char', char: '•' }
  expect(deck.slides[0]!.elements[0]).toMatchObject({
    text: {
      paragraphs: [
        { bullet: { ...point, picture: 'ppt/media/own.png' } },
        { bullet: { ...point, picture: 'ppt/media/layout.png' } },
        { bullet: point },
      ],
    },
  })
})

test('text takes the typeface of its script', async () => {
  const fonts = '<a:latin typeface="L"/><a:ea typeface="E" charset="-122"/><a:cs typeface="C"/><a:sym typeface="S"/>'
  // The script of the characters picks the element: Latin, East Asian, complex, or symbol for the
  // private use character. A word with nothing but an East Asian typeface takes that one, a name
  // beginning with + is looked up in the theme, and without properties the theme's text typeface
  // remains.
  for (const [text, properties, font] of [
    ['word', fonts, { fontFamily: 'L' }],
    ['word', '<a:ea typeface="E"/>', { fontFamily: 'E' }],
    ['文字', fonts, { fontFamily: 'E', fontScriptHint: 'sc' }],
    ['שלום', fonts, { fontFamily: 'C' }],
    ['\uF0A7 ', fonts, { fontFamily: 'S' }],
    ['word', '<a:latin typeface="+mj-ea"/>', { fontFamily: 'Head' }],
    ['word', '', { fontFamily: 'Text' }],
  ] as const) {
    const { runs } = await paragraphOf(shapeXml({ text: `<a:p><a:r><a:rPr>${properties}</a:rPr><a:t>${text}</a:t></a:r></a:p>` }))
    // The hint is added where there is one, so a row that does not expect it fails if it turns up.
    expect({ fontFamily: runs[0]!.fontFamily, ...(runs[0]!.fontScriptHint && { fontScriptHint: runs[0]!.fontScriptHint }) }).toEqual(font)
  }
})

test('a line takes from its style what it does not say itself; one that is off stays off', async () => {
  // The third line style of the theme gives the width of 19050, and the reference gives the
  // colour, here accent1.
  const style = '<a:lnRef idx="3"><a:schemeClr val="accent1"/></a:lnRef><a:fillRef idx="1002"><a:schemeClr val="accent2"/></a:fillRef>'
  const styled = { fill: { type: 'solid', color: '#4472C4' }, width: 19_050 }
  // A width alone keeps the fill of the style. The last row has its own fill but no width, so
  // 19050 remains; sng is not among the compounds that are told apart and is left out, and the
  // unknown size x of the arrow becomes med.
  for (const [line, stroke] of [
    ['', styled],
    ['<a:ln w="5"/>', { ...styled, width: 5 }],
    ['<a:ln><a:noFill/></a:ln>', undefined],
    [
      '<a:ln cap="rnd" cmpd="sng"><a:solidFill><a:prstClr val="dkBlue"/></a:solidFill><a:round/><a:tailEnd type="oval" w="x"/></a:ln>',
      {
        fill: { type: 'solid', color: '#00008B' },
        width: 19_050,
        cap: 'round',
        join: 'round',
        tailEnd: { type: 'oval', w: 'med' },
      },
    ],
  ] as const) {
    const [shape] = await elementsOf(shapeXml({ spPr: line, style }))
    expect((shape as { stroke?: unknown }).stroke, line).toEqual(stroke)
    // The fill has a reference of its own and must not be touched by what the line says, even when
    // the line is switched off.
    expect(shape).toMatchObject({ fill: { color: '#ED7D31' } })
  }
  // With neither a line nor a style, a connector would be invisible, so it is expected to get a
  // line of the default width, 12700, in the dark colour of the theme.
  const [connector] = await elementsOf('<p:cxnSp><p:nvCxnSpPr/><p:spPr/></p:cxnSp>')
  expect(connector).toMatchObject({ presetGeometry: 'line', stroke: { fill: { color: '#111111' }, width: 12_700 } })
})

test("children of a group keep their order, their ids and the group's fill; hidden ones are passed over", async () => {
  const child = (id: number, spPr: string): string => shapeXml({ id, spPr })
  // The attribute goes in before the first name= of the shape.
  const hidden = child(4, '').replace('name=', 'hidden="1" name=')
  // The inner group asks for the fill of the group around it and its child asks again, so the
  // green has to be handed down through two levels.
  const inner = `<p:grpSp><p:nvGrpSpPr><p:cNvPr id="6" name="Inner"/></p:nvGrpSpPr><p:grpSpPr><a:grpFill/></p:grpSpPr>${child(7, '<a:grpFill/>')}</p:grpSp>`
  const [group, outside] = await elementsOf(
    `<p:grpSp><p:nvGrpSpPr/><p:grpSpPr><a:xfrm><a:chExt cx="5" cy="6"/></a:xfrm><a:solidFill><a:srgbClr val="00FF00"/></a:solidFill></p:grpSpPr>` +
      `<p:pic/>${hidden}${inner}<p:pic/>${child(8, '<a:grpFill/>')}</p:grpSp>${child(9, '<a:grpFill/>')}`,
  )
  const green = { type: 'solid', color: '#00FF00' }
  // The list has to match in length too, so the hidden shape with id 4 would fail it. The group
  // states the extent of its children but no offset, which then counts as 0.
  expect(group).toMatchObject({
    childOffset: { x: 0, y: 0, cx: 5, cy: 6 },
    children: [{ type: 'picture' }, { nvId: '6', children: [{ nvId: '7', fill: green }] }, { type: 'picture' }, { nvId: '8', fill: green }],
  })
  // The shape after the group asks for a group fill where there is no group, and must not get the
  // green of the one before it.
  expect(outside).not.toHaveProperty('fill')
})

test('a slide shows the background and the shapes of its layout and master, unless it hides them', async () => {
  const color = (value: string): string => `<p:bg><p:bgPr><a:solidFill><a:srgbClr val="${value}"/></a:solidFill></p:bgPr></p:bg>`
  const number = '<a:p><a:fld type="slidenum"><a:t>#</a:t></a:fld></a:p>'
  // The first slide states no background and neither does the layout, so the master's colour is
  // used, and bgOwn stays unset because the slide itself has none.
  const deck: TestDeck = {
    slides: ['', { background: '<p:bg><p:bgRef idx="1001"><a:schemeClr val="bg2"/></p:bgRef></p:bg>', attributes: 'showMasterSp="0"' }],
    layout: { shapes: shapeXml({ id: 11 }) + shapeXml({ id: 12, placeholder: 'type="body"' }) },
    master: {
      background: color('ABCDEF'),
      shapes:
        shapeXml({ id: 21 }) +
        shapeXml({ id: 22, placeholder: 'type="sldNum"', text: number }) +
        shapeXml({ id: 23, placeholder: 'type="ftr"' }),
      end: '<p:hf sldNum="1" ftr="0"/>',
    },
  }
  const [shown, hiding] = await slidesOf(deck)
  const names = (slide: Slide | undefined): unknown[] | undefined => slide!.decorations?.map(({ name }) => name)
  // The master's shapes come before the layout's, so the layout paints over them. The empty
  // placeholders of the body and the footer are not shown, but the slide number is.
  expect([shown!.background, shown!.bgOwn, names(shown)]).toEqual([
    { type: 'solid', color: '#ABCDEF' },
    undefined,
    ['Shape 21', 'Shape 22', 'Shape 11'],
  ])
  // The # in the field is replaced by the number of the slide that shows it.
  expect(shown!.decorations![1]).toMatchObject({ text: { paragraphs: [{ runs: [{ text: '1' }] }] } })
  // The second slide has its background by reference, with bg2 as the colour. Of the decorations
  // it keeps the number alone.
  expect([hiding!.background, hiding!.bgOwn, hiding!.masterSpHidden, names(hiding)]).toEqual([
    { type: 'solid', color: '#EEEEEE' },
    true,
    true,
    ['Shape 22'],
  ])
})

test('a logo that is an object of a drawing program is shown on the slides of its layout', async () => {
  const picture = '<p:pic><p:blipFill><a:blip r:embed="rId9"/></p:blipFill></p:pic>'
  const data = `<a:graphicData uri="http://x/ole"><p:oleObj r:id="rId8"><p:embed/>${picture}</p:oleObj></a:graphicData>`
  const logo = `<p:graphicFrame><p:xfrm><a:off x="7" y="0"/></p:xfrm><a:graphic>${data}</a:graphic></p:graphicFrame>`
  const rels = [{ kind: 'image', id: 'rId9', target: '../media/image1.png' }]
  // The object has no picture of its own on the slide, so its preview stands for it. The id rId9
  // must be looked up among the layout's relationships, and the position comes from the frame, as
  // the picture inside states none.
  const [slide] = await slidesOf({ slides: [''], layout: { shapes: logo, rels } })
  expect(slide!.decorations).toMatchObject([{ type: 'picture', mediaRef: 'ppt/media/image1.png', transform: { offset: { x: 7 } } }])
})

test('alternate content gives what can be shown, and is kept whole', async () => {
  const picture =
    '<mc:AlternateContent><mc:Choice Requires="x"><p:sp/></mc:Choice><mc:Fallback><p:pic/></mc:Fallback></mc:AlternateContent>'
  // The choice holds a plain shape and no frame, so it is not taken in either case. With no
  // fallback to turn to, a passthrough without a chip remains.
  const nothing = '<mc:AlternateContent><mc:Choice Requires="x"><p:sp/></mc:Choice></mc:AlternateContent>'
  const elements = await elementsOf(picture + nothing)
  expect(elements).toMatchObject([{ type: 'picture' }, { type: 'passthrough', noChip: true }])
  // Even where the fallback was read as a picture, the anchor holds the whole wrapper. Were it the
  // picture's text alone, the choice would be lost when the slide is written.
  expect(elements.map(({ anchor }) => anchor.originalXml)).toEqual([picture, nothing])
})
