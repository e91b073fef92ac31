// Films, sounds and 3D models. Each is a picture, which the file stands behind.

import { fromBase64 } from '../../../office-graphics/base64'
import { element } from '../../../office-graphics/markup'
import { P14_NS, R_NS } from '../../../office-graphics/package'
import type { Offset, OpenedDeck, Slide } from '../../model'
import { MODEL_3D_MARK } from '../cleanup'
import { creationIdXml } from '../creation-id'
import { appendRawElements } from '../materialize'
import { relatePart } from '../parts'
import { nextCNvPrId } from '../shape-ids'
import { MEDIA_MIME, newMediaPart } from './media-parts'
import { addImageMediaAndRel, pictureXml } from './pictures'

/**
 * The extension may be in capitals; it is lowered when the part is named, and decides whether the
 * file is accepted.
 */
interface MediaFile {
  bytes: Uint8Array
  /** The extension of its file, without the point. */
  ext: string
}

export interface AddModel3dOptions extends MediaFile {
  offset: Offset
  name?: string
  /** What is shown in its place. */
  poster?: MediaFile
}

/**
 * Films and sounds take a name and a poster in the same way as models.
 */
export interface AddMediaOptions extends AddModel3dOptions {
  /** "video", else a sound. */
  kind: string
}

/**
 * Written out in full, whereas the relationships for "video", "audio" and "slide" are asked for by
 * their short kind.
 */
const MEDIA_REL_TYPE = 'http://schemas.microsoft.com/office/2007/relationships/media'
const MEDIA_EXT_URI = '{DAA4B4D4-6D71-4841-9C94-3DE7FCFB9230}'

/** PNG files of 16 by 9 pixels in one colour: nearly black, nearly white and dark grey. */
const POSTERS = {
  video: 'iVBORw0KGgoAAAANSUhEUgAAABAAAAAJAQMAAAAB5D5xAAAAA1BMVEUmJixqvOhPAAAAC0lEQVR4nGNgwAkAABsAAco8Sg0AAAAASUVORK5CYII=',
  audio: 'iVBORw0KGgoAAAANSUhEUgAAABAAAAAJAQMAAAAB5D5xAAAAA1BMVEXw8PS80pmyAAAAC0lEQVR4nGNgwAkAABsAAco8Sg0AAAAASUVORK5CYII=',
  model: 'iVBORw0KGgoAAAANSUhEUgAAABAAAAAJAQMAAAAB5D5xAAAAA1BMVEU6OkIz/aNZAAAAC0lEQVR4nGNgwAkAABsAAco8Sg0AAAAASUVORK5CYII=',
}

/**
 * The slide is the one read after the change, and the id belongs to it.
 */
type Added = { slide: Slide; elementId: string } | null

/** Nothing without a slide, or for files that presentations cannot play. */
export function addMedia(opened: OpenedDeck, slideIndex: number, { kind, ...options }: AddMediaOptions): Added {
  const isVideo = kind === 'video'
  return addWithPoster(opened, slideIndex, options, POSTERS[isVideo ? 'video' : 'audio'], (slide, path) => {
    // The callback runs once the file is stored. The same free id also goes into the default name,
    // as in "Video 2".
    const id = nextCNvPrId(slide)
    const fileRid = relatePart(opened.archive, slide.path, isVideo ? 'video' : 'audio', path)
    // A second relationship to the same file: a:videoFile or a:audioFile links to it through the
    // first, the p14:media extension embeds it through this one.
    const mediaRid = relatePart(opened.archive, slide.path, MEDIA_REL_TYPE, path)
    const media = element('p14:media', { 'xmlns:p14': P14_NS, 'xmlns:r': R_NS, 'r:embed': mediaRid })
    return (
      element('p:cNvPr', { id, name: options.name ?? `${isVideo ? 'Video' : 'Audio'} ${id}` }, creationIdXml()) +
      '<p:cNvPicPr><a:picLocks noChangeAspect="1"/></p:cNvPicPr>' +
      element(
        'p:nvPr',
        {},
        element(isVideo ? 'a:videoFile' : 'a:audioFile', { 'xmlns:r': R_NS, 'r:link': fileRid }) +
          element('p:extLst', {}, element('p:ext', { uri: MEDIA_EXT_URI }, media)),
      )
    )
  })
}

/** The same for a model, which only this program shows: others show its poster. */
export function addModel3d(opened: OpenedDeck, slideIndex: number, options: AddModel3dOptions): Added {
  return addWithPoster(opened, slideIndex, options, POSTERS.model, (slide, path) => {
    const id = nextCNvPrId(slide)
    // No relationship leads to the model. The mark and the path in the alternative text are the
    // one trace of it, so a changed description would cut the picture off from its file.
    const names = { id, name: options.name ?? `3D Model ${id}`, descr: MODEL_3D_MARK + path }
    return `${element('p:cNvPr', names, creationIdXml())}<p:cNvPicPr/><p:nvPr/>`
  })
}

/**
 * Stores the file, then the poster, then adds the picture that joins them. The caller supplies
 * only the non-visual properties, in which films, sounds and models differ.
 */
function addWithPoster(
  opened: OpenedDeck,
  slideIndex: number,
  { bytes, ext, offset, poster }: AddModel3dOptions,
  defaultPoster: string,
  nonVisualOf: (slide: Slide, path: string) => string,
): Added {
  const slide = opened.deck.slides[slideIndex]
  // Comes before the poster and takes the lower number: media1.mp4, then image2.png. Without a
  // slide, or with an unknown extension, nothing has been stored yet when the function gives up.
  const path = slide ? newMediaPart(opened.archive, 'media', MEDIA_MIME, { bytes, ext }) : null
  if (!slide || path === null) return null
  const own = poster && addImageMediaAndRel(opened, slide, poster.bytes, poster.ext)
  // Steps in when no poster was given and also when the given one could not be added. The built-in
  // posters are PNG, a type that is known, hence the assertion.
  const image = own ?? addImageMediaAndRel(opened, slide, fromBase64(defaultPoster), 'png')!
  const added = appendRawElements(opened, slideIndex, [pictureXml(nonVisualOf(slide, path), image.rid, offset)])
  return added && { slide: added.slide, elementId: added.elementIds.at(-1)! }
}
