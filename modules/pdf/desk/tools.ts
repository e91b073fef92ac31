// What the pointer does on the pages. One tool is always in hand.

import type { DrawingLook } from '../marking/drawings'
import type { MarkKind } from '../marking/marks'
import type { PdfKey } from '../strings'

/** Draw while the button is held. */
export const PEN_TOOLS = ['ink', 'line', 'arrow', 'rect', 'ellipse'] as const
export type PenTool = (typeof PEN_TOOLS)[number]
export type ToolName = 'select' | MarkKind | 'note' | PenTool | 'text' | 'tick' | 'cross' | 'place' | 'edit'

interface Tool {
  /** Says in the status bar what a click does. */
  hint?: PdfKey
  /** Marks words, as those on the toolbar do. */
  marks?: MarkKind
  /** Stays in hand until Escape. Others give way to "select", with the new thing selected. */
  stays?: true
}

export const TOOLS: Readonly<Record<ToolName, Tool>> = {
  select: {},
  highlight: { hint: 'hintMark', marks: 'highlight', stays: true },
  underline: { hint: 'hintMark', marks: 'underline', stays: true },
  strikeout: { hint: 'hintMark', marks: 'strikeout', stays: true },
  note: { hint: 'hintNote' },
  ink: { hint: 'hintPen', stays: true },
  line: { hint: 'hintShape' },
  arrow: { hint: 'hintShape' },
  rect: { hint: 'hintShape' },
  ellipse: { hint: 'hintShape' },
  text: { hint: 'hintText' },
  tick: { hint: 'hintTick', stays: true },
  cross: { hint: 'hintTick', stays: true },
  place: { hint: 'hintPlace' },
  edit: { hint: 'hintEdit', stays: true },
}

/** Words are selected with the others, and the page itself is edited. */
export function drawsOnPage(tool: ToolName): boolean {
  return tool !== 'select' && tool !== 'edit' && !TOOLS[tool].marks
}

/** By a click; others draw while the button is held. */
export function isPlaced(tool: ToolName): boolean {
  return drawsOnPage(tool) && !PEN_TOOLS.includes(tool as PenTool)
}

/** Corner handles keep these in shape. */
export function keepsRatio({ kind }: DrawingLook): boolean {
  return kind === 'picture' || kind === 'signature'
}
