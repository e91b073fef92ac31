// An opened presentation back to a file. Only slides that were edited are written anew; all other parts keep their bytes.

import { followChart } from '../../charts/workbook'
import { dropOutdatedParts } from '../../office-graphics/package'
import type { OpenedDeck, Slide } from '../model'
import { changedCharts } from './charts/in-place'
import { wasRead } from '../reader'
import { setElementXml } from './durable-ids'
import { clearEditMarks, isEdited, patchedElementXml } from './patched-element'

/** The presentation as it stands when this is called; what is marked as edited stays so. */
export async function savePptx({ deck, archive }: OpenedDeck): Promise<Uint8Array> {
  const changed = new Map(deck.slides.filter(slideIsDirty).map(slide => [slide.path, patchSlideXml(slide)]))
  const charts = changedCharts(archive)
  const isChanged = changed.size > 0 || Array.from(archive.entries.keys()).some(path => archive.isChanged(path))
  return archive.write(changed, async zip => {
    if (isChanged) await dropOutdatedParts(zip)
    for (const { xml, before, workbookPath, workbook } of charts) {
      const followed = await followChart(workbook, xml, before)
      if (followed !== workbook) zip.set(workbookPath, followed)
    }
  })
}

/**
 * What it finds edited counts as saved. So it belongs just before the save: an edit that comes while the file is written then stays
 * one. Whoever writes the file remembers that a write has failed.
 */
export function commitSaved({ deck, archive }: OpenedDeck): void {
  for (const slide of deck.slides.filter(slideIsDirty)) {
    slide.originalXml = patchSlideXml(slide)
    archive.writeText(slide.path, slide.originalXml)
    for (const element of slide.elements) {
      setElementXml(element, patchedElementXml(element))
      clearEditMarks(element)
    }
    delete slide.structureDirty
  }
}

export function slideIsDirty(slide: Slide): boolean {
  return slide.structureDirty === true || (wasRead(slide) && slide.elements.some(isEdited))
}

/** The slide's text as a save writes it. */
export function patchSlideXml(slide: Slide): string {
  const elements = slide.elements.map(element => patchedElementXml(element) + (element.anchor.gapAfter ?? ''))
  return slide.bodyPrefix + elements.join('') + slide.bodySuffix
}
