import { expect, test } from 'vitest'
import { editDeck } from '../../../../test/fakes/edited-deck'
import { pptxBytes, shapeXml } from '../../../../test/fakes/pptx'
import { OP_DOCS, opUsage } from '..'
import { mapScriptOps } from '../page-script'
import { openPptx } from '../../reader'

const target = { slide: 0 }

test('an op on a slide or the whole presentation answers what it has set, or says what it needs', async () => {
  const slides = [shapeXml({ text: '<a:p><a:r><a:t>a</a:t></a:r></a:p>' }), '']
  const animation = { sourceId: 'e_2', effect: 'fade', trigger: 'onClick', durationMs: 500, delayMs: 0 }
  for (const [op, fields, after] of [
    ['setHidden', { hidden: 'true' }, false],
    ['setTransition', { kind: 'fade' }, 'fade'],
    ['setTransition', { kind: 'slow' }, /needs "kind": one of \[none, morph, fade, push, .*, random\]\.$/],
    ['setAdvanceTime', { ms: 1500.4 }, 1500.4],
    ['setAdvanceTime', {}, /needs "ms": non-negative milliseconds, or null to clear\.$/],
    ['setAnimations', { items: [animation] }, { count: 1 }],
    ['setAnimations', { items: [animation, { ...animation, sourceId: 'x' }] }, /: no element "x" on the slide\. Available: \[sp_\w+\]\.$/],
    [
      'setAnimations',
      { items: [{ ...animation, trigger: 'now' }] },
      /: items\[0\]\.trigger must be one of \[onClick, withPrev, afterPrev\]\.$/,
    ],
    ['setNotes', {}, /needs "text"\.$/],
    [
      'addComment',
      { text: 'a', author: 'Ana' },
      { authorId: 0, idx: 1, author: 'Ana', initials: 'A', dt: '1970-01-01T00:00:00.000Z', text: 'a' },
    ],
    ['deleteComment', { authorId: 0, idx: 1 }, /: no comment \(author 0, #1\) on slide 0\.$/],
    ['applyHeaderFooter', { settings: { footer: null, slideNum: false, date: null } }, /: nothing changed \(same settings as before\)\.$/],
    [
      'addSection',
      { atSlideIndex: 1, name: 'Two' },
      [
        { name: 'Default Section', slideIndices: [0] },
        { name: 'Two', slideIndices: [1] },
      ],
    ],
    ['addSection', { atSlideIndex: 1.5, name: 'Two' }, /: the section change was rejected\.$/],
    ['setSections', { sections: [{ name: 'One', slideIndices: [0, 0] }] }, /: the section change was rejected\.$/],
    ['setSlideSize', { cx: 1, cy: 1 }, /: "cx" must be between 914400 and 51206400\.$/],
  ] as const) {
    const { records, refusal } = await editDeck({ slides }, { op, target, ...fields })
    if (after instanceof RegExp) expect(refusal).toMatch(after)
    else expect([refusal, records[0]?.after]).toMatchObject([undefined, after])
  }
})

test('every op but one tells how it is used', () => {
  expect(Object.keys(OP_DOCS).filter(name => opUsage(name) === undefined)).toEqual(['setAnimations'])
  expect(opUsage('setFill')).toBe('Usage: setFill {fill:"#RRGGBB"|"none"|{stops:[{pos,color}],angle?}}')
  expect(opUsage('toString')).toBeUndefined()
})

test('what a page tells in pixels becomes ops, with groups placed before their children', async () => {
  const opened = await openPptx(await pptxBytes({ slides: [''] }))
  const box = { x: 100, y: 0, w: 10, h: 20, rotation: 5 }
  const emu = { x: 1_905_000, y: 0, cx: 190_500, cy: 381_000 }
  const script = {
    target: { slide: 0 },
    fitWidthPx: 640,
    boxes: [
      { id: 'child', groupId: 'group', ...box },
      { id: 'group', ...box },
    ],
    edits: [
      { id: 'a', kind: 'style', style: { align: 'left', fontSize: 18 } },
      { id: 'a', groupId: 'group', kind: 'stroke', stroke: { color: '#000000', widthPt: 1.5 } },
      { id: 'a', kind: 'stroke' },
    ],
  } as const
  expect(mapScriptOps(opened, script)).toEqual([
    { op: 'setTransform', target: { slide: 0, el: 'group' }, rotDeg: 5, box: emu },
    { op: 'setTransform', target: { slide: 0, el: 'child' }, rotDeg: 5, group: 'group', absBox: emu },
    { op: 'setFont', target: { slide: 0, el: 'a' }, font: { fontSizePt: 18 } },
    { op: 'setParagraphFormat', target: { slide: 0, el: 'a' }, format: { align: 'left' } },
    { op: 'setStroke', target: { slide: 0, el: 'a' }, group: 'group', stroke: { color: '#000000', widthEmu: 19_050 } },
    { op: 'setStroke', target: { slide: 0, el: 'a' }, stroke: null },
  ])
})
