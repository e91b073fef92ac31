// Answers the pages of the editor.

import { pasteAfterPress } from '../../hosts/shared'
import { bytes, flag, list, oneOf, optional, record, text, wholeNumber } from '../../../common'
import { answerPages, checked } from '../../../runtime/channel-table'
import {
  PRINT_LAYOUTS,
  SLIDES,
  type EditOp,
  type EditRequest,
  type GeneratedPage,
  type PrintOptions,
  type SlideBundle,
  type StyleTemplate,
  type TextTarget,
} from './channels'
import { sessionOf, type SlidesContext } from './context'
import { answerEdit, listOperations } from './editing/answer-edit'
import { insertMedia, pickPicture } from './editing/files'
import { addGeneratedPage } from './editing/generated-pages'
import { drawCopiedSlide, exportImages, exportPdf, print } from './exports/exports'
import { saveDeck, saveDeckAs } from './saving/save-deck'
import { copyElements, copySlides } from './sessions/copies'
import { readChart, readDeckDetails, readLayouts, readLink, readNotes, readSlideDetails, readText } from './sessions/details'
import { downloadFont, installFonts } from './sessions/fonts'
import { mediaAddress } from './sessions/media'
import { openDeck } from './sessions/open-deck'
import { readSlides } from './sessions/read-slides'
import { closeAudience, openAudience, readShow, swapScreens, tellShow } from './show/audience'

/**
 * Only the operations must be there. A step's name goes with the edit so that undoStep can later
 * take back everything done under that name.
 */
const editRequest = record<EditRequest>({
  // What an operation holds is checked by the operation itself, whoever sends it.
  ops: list(value => value as EditOp),
  isolation: optional(oneOf('atomic', 'per_op')),
  dryRun: optional(flag),
  step: optional(text),
})
/**
 * Slide and element are always needed. A cell has to come with both row and column; half a
 * position is refused, not filled in.
 */
const textTarget = record<TextTarget>({
  slide: text,
  el: text,
  group: optional(text),
  cell: optional(record({ row: wholeNumber, col: wholeNumber })),
})
/**
 * Pictures may be missing altogether, but each one that comes must bring its address, its
 * extension and its bytes.
 */
const generatedPage = record<GeneratedPage>({
  spec: text,
  pictures: optional(list(record({ url: text, ext: text, bytes }))),
  at: optional(wholeNumber),
  replaces: optional(flag),
  step: optional(text),
})
const styleTemplate = record<StyleTemplate>({ name: text, topic: text, createdAt: text, styleSkill: text })
/**
 * The layouts are spread from the list in the channels, so a layout added there is accepted here
 * at once, and whatever lays out the paper must know it too.
 */
const printOptions = record<PrintOptions>({ layout: oneOf(...PRINT_LAYOUTS), isLandscape: optional(flag), hasFrame: optional(flag) })

/**
 * Call it once the context is complete, for the answers keep hold of it. Where a page sends
 * values, `checked` pairs a list of checks with the answer's parameters after the view, in the
 * same order; a new parameter needs its check at the same place. The session is looked up anew at
 * each request and never kept here, so an answer works on the deck that the view has at that
 * moment.
 */
export function answerSlidesRequests(context: SlidesContext): void {
  // Taken out once and used by all later answers, so replacing one of these on the context
  // afterwards would not reach them.
  const { fonts, fontStore, templates } = context
  answerPages(context.shell.runtime.channels, SLIDES, context.views, {
    openDeck: view => openDeck(context, view),
    readSlides: checked([list(text), wholeNumber], (view, ids, widthPx) => readSlides(context, view, ids, widthPx)),
    edit: checked([editRequest], (view, request) => answerEdit(context, view, request)),
    listOperations,
    // Answers only whether anything changed. The new state reaches all pages of the session
    // through the deckChanged event, so the page that asked learns of it in the same way as the
    // others.
    undo: view => sessionOf(view).undo(),
    redo: view => sessionOf(view).redo(),
    undoStep: checked([text], (view, step) => sessionOf(view).undoStep(step)),

    readText: checked([textTarget], (view, target) => readText(sessionOf(view).opened, target)),
    readNotes: checked([text], (view, slideId) => readNotes(sessionOf(view).opened, slideId)),
    readLayouts: view => readLayouts(sessionOf(view).opened),
    readSlideDetails: checked([text], (view, slideId) => readSlideDetails(sessionOf(view).opened, slideId)),
    readDeckDetails: view => readDeckDetails(sessionOf(view).opened),
    readLink: checked([text, text], (view, slideId, elementId) => readLink(sessionOf(view).opened, slideId, elementId)),
    readChart: checked([text, text], (view, slideId, elementId) => readChart(sessionOf(view).opened, slideId, elementId)),
    mediaAddress: checked([text, text], (view, slideId, elementId) => mediaAddress(sessionOf(view), slideId, elementId)),

    copyElements: checked([text, list(text)], (view, slideId, names) => copyElements(sessionOf(view).opened, slideId, names)),
    copySlides: checked([list(text)], (view, slideIds) => copySlides(sessionOf(view).opened, slideIds)),
    // As with operations, the edit itself checks what comes.
    drawCopiedSlide: checked([value => value as SlideBundle], (view, bundle) => drawCopiedSlide(context, view, bundle)),
    // Concerns the page alone, so it needs no session.
    pressPaste: ({ page }) => pasteAfterPress(page),

    pickPicture: () => pickPicture(context),
    insertMedia: checked([text, oneOf('video', 'audio', 'model')], (view, slideId, kind) => insertMedia(context, view, slideId, kind)),

    // The ids in this list are what readPrivateFont expects; for an id without data that one
    // answers null.
    listPrivateFonts: () => fonts.listPrivateFontFaces(),
    readPrivateFont: checked([text], (_, id) => fonts.getPrivateFontData(id) ?? null),
    listAddedFonts: () => fontStore.listAddedFamilies(),
    listFontCatalog: () => fontStore.listFontCatalog(),
    downloadFont: checked([text], (_, family) => downloadFont(context, family)),
    installFonts: () => installFonts(context),
    // Unlike the other questions about fonts, this one depends on the open deck, so it needs the
    // session.
    listMissingFonts: view => fontStore.missingCatalogFonts(sessionOf(view).opened),

    addGeneratedPage: checked([generatedPage], (view, page) => addGeneratedPage(context, view, page)),
    saveStyleTemplate: checked([styleTemplate], (_, template) => templates.save(template)),
    listStyleTemplates: () => templates.list(),

    // Failures come back as a result with a text to show, not as a rejection. When the user
    // decides against it, `ok` is false and there is no error. A deck without a file gets one
    // first, without a dialog.
    save: view => saveDeck(context, view),
    // Asks for a place each time, and refuses a file that another session has open.
    saveAs: view => saveDeckAs(context, view),
    exportPdf: view => exportPdf(context, view),
    // Null means that no folder was picked. Unlike saving, a failure here is not turned into a
    // result: the request itself fails.
    exportImages: view => exportImages(context, view),
    print: checked([printOptions], (view, options) => print(context, view, options)),

    // Only opening is handed the context; the other requests about the show, tellShow included,
    // have to manage with the view.
    openAudience: view => openAudience(context, view),
    closeAudience: view => closeAudience(view),
    swapScreens: view => swapScreens(view),
    readShow: view => readShow(view),

    reportAutosave: checked([flag], (view, isOn) => void (view.savesItself = isOn)),
    tellShow: checked([value => value, flag], (view, message, isKept) => tellShow(view, message, isKept)),
  })
}
