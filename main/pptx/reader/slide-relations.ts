// The parts that a slide refers to, by the ids under which its elements name them.

import { USER_SHAPES_REL_TYPE, withPictures } from '../../charts/parts'
import { ElementFinder, firstTagAttr, readAttr } from '../../office-graphics/markup'
import { relationshipKind, resolveRelTarget } from '../../office-graphics/package'
import type { PackageArchive } from '../model'
import type { MediaRels, ParseContext } from './parse-context'

export function partMediaRels(archive: PackageArchive, path: string): MediaRels {
  // Ids count only within the part that owns them, which is why each part gets a map of its own
  // instead of one for the slide.
  return new Map(relatedParts(archive, path, 'image'))
}

/**
 * Walks the slide's relations once and sorts them by kind. The maps go by the slide's relationship
 * id, also for what hangs on a chart or diagram; the previews alone go by shape id. Kinds that the
 * switch doesn't name are passed over.
 */
export function slideRelations(archive: PackageArchive, path: string) {
  const relations = {
    mediaRels: new Map<string, string>(),
    hlinkRels: new Map<string, string>(),
    avRels: new Map<string, { target: string; external: boolean }>(),
    vmlPreviews: new Map<string, string>(),
    chartXmls: new Map<string, string>(),
    chartMediaRels: new Map<string, MediaRels>(),
    chartUserShapes: new Map<string, string>(),
    chartStyleRels: new Set<string>(),
    chartThemeOverrides: new Map<string, string>(),
    diagramDatas: new Map<string, string>(),
    diagramLayouts: new Map<string, string>(),
    diagramColors: new Map<string, string>(),
    diagramDrawings: new Map<string, string>(),
    diagramMediaRels: new Map<string, MediaRels>(),
  } satisfies Partial<ParseContext>
  const setText = (map: Map<string, string>, id: string, part: string): void => {
    const text = archive.readText(part)
    // A part that can't be read leaves its id out of the map, while an empty text is kept as an
    // entry.
    if (text !== null) map.set(id, text)
  }

  for (const [id, { type, target, external }] of archive.readRels(path)) {
    const part = resolveRelTarget(path, target)
    switch (relationshipKind(type)) {
      case 'hyperlink':
        // The target stays as it is written, because a link may lead out of the package and is
        // then no path to resolve.
        relations.hlinkRels.set(id, target)
        break
      case 'slide': {
        const index = archive.readPresentation().slidePaths.indexOf(part)
        // Links within the presentation are kept by position, counted from zero: the third slide
        // becomes "slide:2". A target that is not among the slides has index -1 and gets no entry.
        if (index >= 0) relations.hlinkRels.set(id, `slide:${index}`)
        break
      }
      case 'image':
        relations.mediaRels.set(id, part)
        break
      case 'chart':
      case 'chartEx': {
        // This leaves the switch, not the loop: a chart whose part is absent gets no entries, and
        // the next relation follows.
        if (!archive.has(part)) break
        setText(relations.chartXmls, id, part)
        relations.chartMediaRels.set(id, partMediaRels(archive, part))
        for (const [, shapes] of relatedParts(archive, part, USER_SHAPES_REL_TYPE)) {
          // The pictures in the shapes drawn over a chart are named by ids of that drawing, so
          // they are looked up in its relations and not in the chart's or the slide's.
          const pictures = partMediaRels(archive, shapes)
          relations.chartUserShapes.set(
            id,
            withPictures(archive.readText(shapes) ?? '', name => pictures.get(name)),
          )
        }
        // Stored under the chart's id, not under the id that the chart uses for the override; were
        // there several, the last one read would stand.
        for (const [, override] of relatedParts(archive, part, 'themeOverride')) setText(relations.chartThemeOverrides, id, override)
        // What counts here is that the chart has a style part; its content is not read.
        if (relatedParts(archive, part, 'chartStyle').length > 0) relations.chartStyleRels.add(id)
        break
      }
      case 'video':
      case 'audio':
      case 'media':
        relations.avRels.set(id, external ? { target, external } : { target: part, external })
        break
      case 'vmlDrawing':
        for (const [shapeId, picture] of shapePictures(archive, part)) relations.vmlPreviews.set(shapeId, picture)
        break
      case 'diagramData': {
        setText(relations.diagramDatas, id, part)
        // The data is stored before this search, so a diagram without a findable drawing still has
        // its data.
        const drawing = diagramDrawing(archive, path, part)
        if (drawing === undefined || !archive.has(drawing)) break
        setText(relations.diagramDrawings, id, drawing)
        relations.diagramMediaRels.set(id, partMediaRels(archive, drawing))
        break
      }
      case 'diagramLayout':
        setText(relations.diagramLayouts, id, part)
        break
      case 'diagramColors':
        setText(relations.diagramColors, id, part)
        break
    }
  }
  return relations
}

function relatedParts(archive: PackageArchive, path: string, kind: string): [id: string, part: string][] {
  return Array.from(archive.readRels(path)).flatMap(([id, { type, target }]): [string, string][] =>
    relationshipKind(type) === kind ? [[id, resolveRelTarget(path, target)]] : [],
  )
}

/** Previews of embedded objects stand in an old-style drawing, whose shapes go by two names. */
function shapePictures(archive: PackageArchive, drawing: string): [shapeId: string, picture: string][] {
  const xml = archive.readText(drawing) ?? ''
  const pictures = new Map(relatedParts(archive, drawing, 'image'))
  return Array.from(new ElementFinder(xml).all('v:shape')).flatMap(({ from, contentFrom, contentTo }): [string, string][] => {
    const picture = pictures.get(firstTagAttr(xml.slice(contentFrom, contentTo), 'v:imagedata', 'o:relid') ?? '')
    // Just the start tag, so that an id of an element inside the shape can't be taken for the
    // shape's own.
    const tag = xml.slice(from, contentFrom)
    // One shape can give two entries: with id "a" and o:spid "b", both lead to the same picture. A
    // shape without a picture gives none.
    return ['id', 'o:spid'].flatMap((name): [string, string][] => {
      const shapeId = readAttr(tag, name)
      return picture && shapeId ? [[shapeId, picture]] : []
    })
  })
}

/** The drawing is named by the data, but mostly related to the slide. */
function diagramDrawing(archive: PackageArchive, slidePath: string, dataPath: string): string | undefined {
  const id = firstTagAttr(archive.readText(dataPath) ?? '', 'dsp:dataModelExt', 'relId')
  if (id === undefined) return undefined
  // The slide is asked first and the data part second. The target is resolved against the owner in
  // whose relations the id was found, since relative paths start from there.
  for (const owner of [slidePath, dataPath]) {
    const relationship = archive.readRels(owner).get(id)
    if (relationship) return resolveRelTarget(owner, relationship.target)
  }
  return undefined
}
