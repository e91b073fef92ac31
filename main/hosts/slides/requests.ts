// Answers the pages of the editor.

import { pasteAfterPress } from '../shared'
import { bytes, flag, list, oneOf, optional, record, shortText, text, wholeNumber } from '../../../common'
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
import type { DeckThread } from '../../slides/deck'
import { sessionOf, type SlidesContext, type SlidesView } from './context'
import { answerEdit } from './editing/answer-edit'
import { insertMedia, pickPicture } from './editing/files'
import { drawCopiedSlide, exportImages, exportPdf, print } from './exports/exports'
import { keepUnsaved } from './saving/deck-file'
import { saveDeck, saveDeckAs } from './saving/save-deck'
import { downloadFont, installFonts } from './sessions/fonts'
import { openDeck } from './sessions/open-deck'
import { readSlides } from './sessions/read-slides'
import { closeAudience, openAudience, readShow, swapScreens, tellShow } from './show/audience'

const editRequest = record<EditRequest>({
  // What an operation holds is checked by the operation itself, whoever sends it.
  ops: list(value => value as EditOp),
  isolation: optional(oneOf('atomic', 'per_op')),
  dryRun: optional(flag),
  step: optional(text),
})
/**
 * Used for one target and for lists of them, so readText and readTexts accept the same shape. A
 * cell needs both its row and its column.
 */
const textTarget = record<TextTarget>({
  slide: text,
  el: text,
  group: optional(text),
  cell: optional(record({ row: wholeNumber, col: wholeNumber })),
})
/**
 * The spec is checked here only for being text; what it says is left to the change that adds the
 * page. Pictures travel along as bytes.
 */
const generatedPage = record<GeneratedPage>({
  spec: text,
  pictures: optional(list(record({ url: text, ext: text, bytes }))),
  at: optional(wholeNumber),
  replaces: optional(flag),
  step: optional(text),
})
/**
 * The creation time is taken as plain short text and is not checked for being a date.
 */
const styleTemplate = record<StyleTemplate>({ name: shortText, topic: shortText, createdAt: shortText, styleSkill: text })
/**
 * The layouts come from the same list that the channels export, so one added there is accepted
 * here as well.
 */
const printOptions = record<PrintOptions>({ layout: oneOf(...PRINT_LAYOUTS), isLandscape: optional(flag), hasFrame: optional(flag) })

/**
 * Ties each question of the channel table to its answer. Reading goes mostly straight to the
 * deck's thread through ask, while undo, redo and generated pages go through change on the
 * session. Arguments come from a page, so entries that take some are wrapped in checked, which
 * pairs one checker with each argument in order.
 */
export function answerSlidesRequests(context: SlidesContext): void {
  const { fontStore, templates } = context
  // The session is looked up at each request, not when the table is built, since a view gets its
  // session later. The function is taken off the thread before it is called, so it must work
  // without its this.
  const ask = (view: SlidesView): DeckThread['call'] => sessionOf(view).thread.call
  answerPages(context.shell.runtime.channels, SLIDES, context.views, {
    // A view can exist with nothing but its page and a path, as those of separate windows do at
    // first. This is the question by which a page gets its deck.
    openDeck: view => openDeck(context, view),
    readSlides: checked([list(text), wholeNumber, optional(list(wholeNumber))], (view, ids, widthPx, known) =>
      readSlides(sessionOf(view), ids, widthPx, known),
    ),
    edit: checked([editRequest], (view, request) => answerEdit(context, view, request)),
    listOperations: view => ask(view)('listOperations'),
    undo: checked([optional(text)], (view, step) => sessionOf(view).change('undo', step)),
    // Takes no step, whereas undo may be given one and undoStep must be.
    redo: view => sessionOf(view).change('redo'),
    undoStep: checked([text], (view, step) => sessionOf(view).change('undoStep', step)),

    readText: checked([textTarget], (view, target) => ask(view)('readText', target)),
    readTexts: checked([list(textTarget)], (view, targets) => ask(view)('readTexts', targets)),
    readNotes: checked([list(text)], (view, slideIds) => ask(view)('readNotes', slideIds)),
    readLayouts: view => ask(view)('readLayouts'),
    readSlideDetails: checked([text], (view, slideId) => ask(view)('readSlideDetails', slideId)),
    readDeckDetails: view => ask(view)('readDeckDetails'),
    readLink: checked([text, text], (view, slideId, elementId) => ask(view)('readLink', slideId, elementId)),
    readChart: checked([text, text], (view, slideId, elementId) => ask(view)('readChart', slideId, elementId)),
    mediaAddress: checked([text, text], (view, slideId, elementId) => ask(view)('mediaAddress', slideId, elementId)),

    copyElements: checked([text, list(text)], (view, slideId, names) => ask(view)('copyElements', slideId, names)),
    copySlides: checked([list(text)], (view, slideIds) => ask(view)('copySlides', slideIds)),
    // As with operations, the edit itself checks what comes.
    drawCopiedSlide: checked([value => value as SlideBundle], (view, bundle) => drawCopiedSlide(context, view, bundle)),
    // Concerns the page alone and needs no deck.
    pressPaste: ({ page }) => pasteAfterPress(page),

    // Returns the picture to the page without changing the deck; putting it on a slide takes a
    // separate edit. insertMedia below does both in one request.
    pickPicture: () => pickPicture(context),
    insertMedia: checked([text, oneOf('video', 'audio', 'model')], (view, slideId, kind) => insertMedia(context, view, slideId, kind)),

    listPrivateFonts: view => ask(view)('listPrivateFonts'),
    readPrivateFont: checked([text], (view, id) => ask(view)('readPrivateFont', id)),
    // The font store belongs to the context, so this answer and the catalog do not depend on which
    // deck asks.
    listAddedFonts: () => fontStore.listAddedFamilies(),
    listFontCatalog: () => fontStore.listFontCatalog(),
    downloadFont: checked([text], (_, family) => downloadFont(context, family)),
    installFonts: () => installFonts(context),
    // The store is given a function instead of a list, so the deck is asked for its fonts only
    // when the store calls it.
    listMissingFonts: view => fontStore.missingCatalogFonts(() => ask(view)('usedFonts')),

    addGeneratedPage: checked([generatedPage], (view, page) => sessionOf(view).change('addGeneratedPage', page)),
    saveStyleTemplate: checked([styleTemplate], ({ page }, template) => templates.save(page, template)),
    // Templates are kept in the context, apart from any deck, so one saved from one page can be
    // listed from another.
    listStyleTemplates: () => templates.list(),

    // Needs only the session, while save and saveAs are also given the view and the context.
    keepUnsaved: view => keepUnsaved(sessionOf(view)),
    save: view => saveDeck(context, view),
    saveAs: view => saveDeckAs(context, view),
    exportPdf: view => exportPdf(context, view),
    // Answers with the paths of the pictures, or null when no folder was chosen or the task gave
    // none.
    exportImages: view => exportImages(context, view),
    print: checked([printOptions], (view, options) => print(context, view, options)),

    // The show is tied to the view that asks. Opening needs the context as well; closing, swapping
    // and reading work from the view alone.
    openAudience: view => openAudience(context, view),
    closeAudience: view => closeAudience(view),
    swapScreens: view => swapScreens(view),
    readShow: view => readShow(view),

    reportAutosave: checked([flag], (view, isOn) => void (view.savesItself = isOn)),
    tellShow: checked([value => value, flag], (view, message, isKept) => tellShow(view, message, isKept)),
  })
}
