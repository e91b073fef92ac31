// What follows the shapes of a slide: transition, animations and extensions.

import { editChild } from '../../../office-graphics/markup'

const SLIDE_ORDER = ['p:cSld', 'p:clrMapOvr', 'p:transition', 'p:timing', 'p:extLst']

const SHAPES_END = '</p:cSld>'

/** Edits one of the slide's own children in its `bodySuffix`. A text that does not end a slide stays. */
export function editSlideChild(
  bodySuffix: string,
  name: string | readonly string[],
  edit: (child: string | undefined) => string | undefined,
): string {
  const from = bodySuffix.indexOf(SHAPES_END) + SHAPES_END.length
  const to = bodySuffix.lastIndexOf('</')
  if (from < SHAPES_END.length || to < from) return bodySuffix
  // The children alone are no element, so they are lent a root.
  const root = editChild(`<p:sld>${bodySuffix.slice(from, to)}</p:sld>`, SLIDE_ORDER, name, edit)
  return bodySuffix.slice(0, from) + root.slice('<p:sld>'.length, -'</p:sld>'.length) + bodySuffix.slice(to)
}
