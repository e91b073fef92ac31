// Fills as the colours, gradients and patterns of SVG.

import type { GradientRenderFill, ImageAdjustments, ImageRenderFill, PatternRenderFill, RenderFill, RenderGradient } from '../paints'
import type { Definitions } from './definitions'
import { element, moved, pointList, short } from './markup'
import { PATTERNS } from './patterns'

export interface Size {
  w: number
  h: number
}

/** The value of a `fill` attribute for what stands in a box of this size. */
export function fillPaint(fill: RenderFill, size: Size, definitions: Definitions): string {
  switch (fill.kind) {
    case 'none':
      return 'none'
    case 'solid':
      return fill.color
    case 'gradient':
      if (fill.path === 'rect' || fill.path === 'shape') return rectangularPaint(fill, size, definitions)
      return fill.radial ? radialPaint(fill, size, definitions) : linearPaint(fill, size, definitions)
    case 'image':
      return fill.dataUrl === undefined ? 'none' : imagePaint(fill, fill.dataUrl, size, definitions)
    case 'pattern':
      return patternPaint(fill, definitions)
  }
}

/** Begins and ends where the first and the last corner of the box lie in its direction. */
export function linearPaint(gradient: RenderGradient, { w, h }: Size, definitions: Definitions, at = { x: 0, y: 0 }): string {
  const { stops, angleDeg, scaled } = gradient
  const angle = (angleDeg * Math.PI) / 180
  const [dx, dy] = [Math.cos(angle), Math.sin(angle)]
  const [width, height] = scaled ? [1, 1] : [w, h]
  const half = (Math.abs(width * dx) + Math.abs(height * dy)) / 2
  const [x, y] = scaled ? [0.5, 0.5] : [at.x + w / 2, at.y + h / 2]
  const ends = { x1: x - dx * half, y1: y - dy * half, x2: x + dx * half, y2: y + dy * half }
  return definitions.add('linearGradient', { ...ends, gradientUnits: scaled ? undefined : 'userSpaceOnUse' }, stopsOf(stops))
}

/** Rectangles around a point: one gradient runs to the left and right, and another to the top and bottom. */
function rectangularPaint({ stops, center = { x: 0.5, y: 0.5 } }: GradientRenderFill, { w, h }: Size, definitions: Definitions): string {
  const bothWays = (middle: number): RenderGradient['stops'] =>
    stops.flatMap(({ pos, color }) => [
      { pos: middle * (1 - pos), color },
      { pos: middle + (1 - middle) * pos, color },
    ])
  const across = definitions.add('linearGradient', { x2: w, gradientUnits: 'userSpaceOnUse' }, stopsOf(bothWays(center.x)))
  const down = definitions.add('linearGradient', { x2: 0, y2: h, gradientUnits: 'userSpaceOnUse' }, stopsOf(bothWays(center.y)))
  const middle = `L${pointList([center.x * w, center.y * h])}Z`
  const [right, bottom] = [short(w), short(h)]
  // Where nothing shines through, one lies below the other, so that no seam is seen between them.
  const isOpaque = stops.every(({ color }) => color.length === 7)
  return definitions.add(
    'pattern',
    { width: w, height: h, patternUnits: 'userSpaceOnUse' },
    element('path', { d: isOpaque ? `M0 0H${right}V${bottom}H0Z` : `M0 0V${bottom}${middle}M${right} 0V${bottom}${middle}`, fill: across }),
    element('path', { d: `M0 0H${right}${middle}M0 ${bottom}H${right}${middle}`, fill: down }),
  )
}

/** Reaches the farthest corner. */
function radialPaint({ stops, center = { x: 0.5, y: 0.5 } }: GradientRenderFill, { w, h }: Size, definitions: Definitions): string {
  const [cx, cy] = [center.x * w, center.y * h]
  const r = Math.hypot(Math.max(cx, w - cx), Math.max(cy, h - cy))
  return definitions.add('radialGradient', { cx, cy, r, gradientUnits: 'userSpaceOnUse' }, stopsOf(stops))
}

function stopsOf(stops: RenderGradient['stops']): string {
  return stops
    .toSorted((a, b) => a.pos - b.pos)
    .map(({ pos, color }) => element('stop', { offset: pos, 'stop-color': color }))
    .join('')
}

function imagePaint(fill: ImageRenderFill, dataUrl: string, { w, h }: Size, definitions: Definitions): string {
  const { fillRect = { l: 0, t: 0, r: 0, b: 0 }, alpha, tile } = fill
  const common = { href: dataUrl, preserveAspectRatio: 'none', opacity: alpha, filter: adjustmentFilter(fill, definitions) }
  if (tile) {
    const { widthPx: width, heightPx: height } = tile
    const patternTransform = moved(
      tile.txPx + (w - width) * share(tile.algn, 'l', 'r'),
      tile.tyPx + (h - height) * share(tile.algn, 't', 'b'),
    )
    return definitions.add(
      'pattern',
      { width, height, patternUnits: 'userSpaceOnUse', patternTransform },
      element('image', { width, height, ...common }),
    )
  }
  const { l, t, r, b } = fillRect
  const image = element('image', { x: l * w, y: t * h, width: (1 - l - r) * w, height: (1 - t - b) * h, ...common })
  return definitions.add('pattern', { width: w, height: h, patternUnits: 'userSpaceOnUse' }, image)
}

/** Which part of the room lies before the first tile: alignments are named like "tl", "b" and "ctr". */
function share(alignment: string, start: string, end: string): number {
  if (alignment === 'ctr') return 0.5
  return alignment.includes(start) ? 0 : alignment.includes(end) ? 1 : 0.5
}

function patternPaint({ preset, fg, bg, cellPx }: PatternRenderFill, definitions: Definitions): string {
  return definitions.add(
    'pattern',
    { width: cellPx, height: cellPx, patternUnits: 'userSpaceOnUse' },
    element('rect', { width: cellPx, height: cellPx, fill: bg }),
    element('path', { d: patternDots(preset), fill: fg, transform: `scale(${cellPx / 8})`, 'shape-rendering': 'crispEdges' }),
  )
}

/** As a path in a cell with eight dots on each side. */
export function patternDots(preset: string): string {
  let d = ''
  for (const [y, row] of (PATTERNS[preset] ?? []).entries()) for (let x = 0; x < 8; x++) if (row & (128 >> x)) d += `M${x} ${y}h1v1h-1z`
  return d
}

/** Other colours for a picture: one in place of another, two tones, brightness and contrast. */
export function adjustmentFilter({ duotone, lum, clrChange }: ImageAdjustments, definitions: Definitions): string | undefined {
  const steps = clrChange ? colourChange(clrChange) : []
  if (duotone) {
    const grey = '0.2126 0.7152 0.0722 0 0 '
    steps.push(element('feColorMatrix', { values: `${grey.repeat(3)}0 0 0 1 0` }))
    const channels = ['R', 'G', 'B'].map((channel, at) => {
      const tableValues = duotone.map(color => Number.parseInt(color.slice(1 + 2 * at, 3 + 2 * at), 16) / 255).join(' ')
      return element(`feFunc${channel}`, { type: 'table', tableValues })
    })
    steps.push(element('feComponentTransfer', {}, ...channels))
  }
  if (lum) {
    const slope = lum.contrast >= 0 ? 1 / Math.max(1 - lum.contrast, 0.01) : 1 + lum.contrast
    const intercept = (1 - slope) / 2 + lum.bright
    steps.push(
      element(
        'feComponentTransfer',
        {},
        ...['R', 'G', 'B'].map(channel => element(`feFunc${channel}`, { type: 'linear', slope, intercept })),
      ),
    )
  }
  return steps.length > 0 ? definitions.add('filter', { 'color-interpolation-filters': 'sRGB' }, ...steps) : undefined
}

/** Finds the dots whose red, green and blue are all those of the colour, and lays the other one in their place. */
function colourChange({ from, to }: NonNullable<ImageAdjustments['clrChange']>): string[] {
  const isSame = ['R', 'G', 'B'].map((channel, at) => {
    const level = Number.parseInt(from.slice(1 + 2 * at, 3 + 2 * at), 16)
    return element(`feFunc${channel}`, { type: 'discrete', tableValues: `${'0 '.repeat(level)}1${' 0'.repeat(255 - level)}` })
  })
  return [
    element('feComponentTransfer', { in: 'SourceGraphic' }, ...isSame),
    element('feColorMatrix', { values: `${'0 0 0 0 0 '.repeat(3)}1 1 1 0 -2`, result: 'found' }),
    element('feComposite', { in: 'SourceGraphic', in2: 'found', operator: 'out', result: 'others' }),
    element('feFlood', { 'flood-color': to }),
    element('feComposite', { in2: 'found', operator: 'in' }),
    element('feComposite', { in2: 'SourceAlpha', operator: 'in' }),
    element('feComposite', { in2: 'others' }),
  ]
}
