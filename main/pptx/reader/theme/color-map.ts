// What a slide's "bg1", "tx1" and their like stand for.

import { ACCENT_SLOTS } from '../../../office-graphics/colors'
import { firstTag, rawAttr } from '../../../office-graphics/markup'
import type { ColorMap, ColorMapName } from '../../model'

const CLR_MAP_NAMES: readonly ColorMapName[] = ['bg1', 'tx1', 'bg2', 'tx2', ...ACCENT_SLOTS, 'hlink', 'folHlink']

/** The slide's own map, else the layout's, replaces that of the master whole. */
export function parseClrMap(masterXml?: string | null, layoutXml?: string | null, slideXml?: string | null): ColorMap | undefined {
  for (const xml of [slideXml, layoutXml]) {
    const override = xml && clrMapFromTag(firstTag(xml, 'a:overrideClrMapping'))
    if (override) return override
  }
  return masterXml ? clrMapFromTag(firstTag(masterXml, 'p:clrMap')) : undefined
}

function clrMapFromTag(tag: string | undefined): ColorMap | undefined {
  const slots = CLR_MAP_NAMES.flatMap(name => {
    const slot = rawAttr(tag, name)
    return slot ? [[name, slot] as const] : []
  })
  return slots.length > 0 ? Object.fromEntries(slots) : undefined
}
