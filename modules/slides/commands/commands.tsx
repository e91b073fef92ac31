// What the presentation editor can do. Toolbar, menus, keys and the list of shortcuts draw from this table.

import {
  AlignCenter,
  AlignCenterHorizontal,
  AlignCenterVertical,
  AlignEndHorizontal,
  AlignEndVertical,
  AlignHorizontalDistributeCenter,
  AlignLeft,
  AlignRight,
  AlignStartHorizontal,
  AlignStartVertical,
  AlignVerticalDistributeCenter,
  Bold,
  Box,
  Film,
  FlipHorizontal2,
  FlipVertical2,
  Group,
  Image,
  Italic,
  List,
  ListOrdered,
  ListVideo,
  MessageSquare,
  Minus,
  NotebookText,
  Pencil,
  Play,
  Plus,
  Redo2,
  RefreshCw,
  Search,
  SlidersHorizontal,
  Sparkles,
  Strikethrough,
  Subscript,
  Superscript,
  Trash2,
  Type,
  Underline,
  Undo2,
  Ungroup,
  Volume2,
  Workflow,
} from 'lucide-react'
import { imageTypeOf } from '../../../common'
import type { Texts } from '../../../page/strings'
import { pictureFailureText } from '../../clipboard'
import { commandsOf, isOtherTextField, nextZoom, type Command, type CommandRow, type Commands, type Observed } from '../../editor'
import { duplicateSelected } from '../canvas/clipboard'
import { focusCanvas } from '../canvas/held-input'
import type { Point } from '../deck/places'
import { align, canBeGrouped, flip, group, reorder, spread, ungroup, type Direction, type Edge } from '../editing/arranging'
import { insertStroke } from '../editing/drawn'
import { placeHere } from '../editing/inserting'
import { insertMedia, insertPicture } from '../editing/media'
import { canTurn } from '../deck/nodes'
import { takeTurn } from '../editing/open-deck'
import { outputDeck } from '../editing/output'
import { deleteSelected } from '../deck/selected'
import { addSlide, deleteSlides, duplicateSlides, toggleHidden } from '../deck/slide-edits'
import { setLook, setParagraphs } from '../editing/text-formats'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import { ZOOM_BOUNDS, type PanelName, type SlidesDesk } from '../desk/desk'
import type { FormatHere } from '../desk/format-here'

/**
 * Turns one table of rows into the commands of the editor, and takes their names from it as a
 * type. A row tells from a snapshot of the format whether it is usable or on, and its `run` reads
 * the state afresh when it is called. Rows that don't fit the editing of layouts are held back
 * first, then commands are made of the rows, and last some of these are made to wait for their
 * turn. Both steps pick by name, so renaming a row means looking at the two patterns too.
 */
export type SlidesCommands = ReturnType<typeof slidesCommands>

type Row = CommandRow<SlidesKey, FormatHere>
/**
 * These names are also the fields of the look, so `toggle` reads and sets them by the same name.
 */
type Toggled = 'bold' | 'italic' | 'underline' | 'strike'

/** `t` names what is drawn. */
export function slidesCommands(desk: SlidesDesk, t: Texts<SlidesKey>) {
  const { editor, text, format: here, canvas, view, work, api } = desk
  // Also serves rows that need no selection, such as a new picture or the export.
  const hasSlide = ({ view: { slideId } }: FormatHere): boolean => slideId !== undefined
  /** Panels and tools count too. */
  const now: Observed<FormatHere> = {
    // Read at the moment of asking. It holds the format alone, which is why rows about panels,
    // tools and notes look into `view.snapshot` and `canvas.snapshot` themselves.
    get snapshot() {
      return here.snapshot
    },
    subscribe(listener) {
      // Listening to `here` alone would miss a change of panel or tool, and their buttons would go
      // on showing the old state. The function handed back ends all three subscriptions.
      const ends = [here.subscribe(listener), view.subscribe(listener), canvas.subscribe(listener)]
      return () => ends.forEach(end => end())
    },
  }
  // The text follows only once the editor has finished its step, and the promise covers both, so a
  // command waiting behind it finds the two in agreement.
  const history = async (name: 'undo' | 'redo'): Promise<void> => {
    await editor[name]()
    await text.followHistory()
  }
  // A look that is undefined counts as off, so the first press sets it to true and the next to
  // false. `more` is spread last and could replace any field above it.
  const toggle = (key: SlidesKey, name: Toggled, more: Partial<Row>): Row => ({
    text: key,
    isUsable: ({ hasText }) => hasText,
    isOn: ({ look }) => look[name] === true,
    run: () => setLook(desk, { [name]: here.snapshot.look[name] !== true }),
    ...more,
  })
  const raise = (key: SlidesKey, baseline: number, icon: Row['icon']): Row => {
    // Compares signs, not amounts: text raised by 20 counts as superscript although the button
    // sets 30. Without a baseline the sign is 0, which matches neither 30 nor -25.
    const isOn = ({ look }: FormatHere): boolean => Math.sign(look.baseline ?? 0) === Math.sign(baseline)
    return {
      text: key,
      icon,
      isUsable: ({ hasText }) => hasText,
      isOn,
      // Pressing the one that is on goes back to 0; pressing the other goes straight from 30 to
      // -25.
      run: () => setLook(desk, { baseline: isOn(here.snapshot) ? 0 : baseline }),
    }
  }
  const list = (key: SlidesKey, bullet: 'char' | 'number', icon: Row['icon']): Row => ({
    text: key,
    icon,
    isUsable: ({ hasText }) => hasText,
    isOn: snapshot => snapshot.bullet === bullet,
    // Pressing the kind that is on takes the list away, while the other kind replaces it without a
    // step between.
    run: () => setParagraphs(desk, { bullet: here.snapshot.bullet === bullet ? 'none' : bullet }),
  })
  const alignText = (key: SlidesKey, value: 'left' | 'center' | 'right', icon: Row['icon']): Row => ({
    text: key,
    icon,
    isUsable: ({ hasText }) => hasText,
    isOn: snapshot => snapshot.align === value,
    // Has no off state: a second press sets the same value again.
    run: () => setParagraphs(desk, { align: value }),
  })
  const arrange = (key: SlidesKey, edge: Edge, icon: Row['icon']): Row => ({
    text: key,
    icon,
    isUsable: ({ selection }) => selection.length > 0,
    run: () => void align(editor, edge),
  })
  const distribute = (key: SlidesKey, axis: 'x' | 'y', icon: Row['icon']): Row => ({
    text: key,
    icon,
    // Needs at least three, since between two elements there is no other to spread.
    isUsable: ({ selection }) => selection.length > 2,
    run: () => void spread(editor, axis),
  })
  // The length is checked too, because `every` is true of an empty selection.
  const canFlip = ({ selection }: FormatHere): boolean => selection.length > 0 && selection.every(({ node }) => canTurn(node))
  const order = (key: SlidesKey, direction: Direction): Row => ({
    text: key,
    // One element inside a group is enough to block this for the whole selection.
    isUsable: ({ selection }) => selection.length > 0 && selection.every(found => !found.group),
    run: () => void reorder(editor, direction),
  })
  const panel = (key: SlidesKey, name: PanelName, icon: Row['icon']): Row => ({
    text: key,
    icon,
    isOn: () => view.snapshot.panel === name,
    // A single field holds the open panel, so opening one replaces another, and pressing the same
    // one again leaves none.
    run: () => view.change({ panel: view.snapshot.panel === name ? undefined : name }),
  })
  const media = (key: SlidesKey, kind: 'video' | 'audio' | 'model', icon: Row['icon']): Row => ({
    text: key,
    icon,
    asksMore: true,
    isUsable: hasSlide,
    run: () => void insertMedia(desk, kind),
  })
  // Freehand drawing without `isPen` is another tool and does not light the pen's button.
  const isPenOn = (): boolean => canvas.snapshot.tool?.kind === 'freehand' && canvas.snapshot.tool.isPen === true
  // Steps from the zoom that is shown, because `zoom` itself is undefined while the slide is
  // fitted to the window.
  const zoom = (step: 1 | -1): void => canvas.change({ zoom: nextZoom(canvas.snapshot.shownZoom, step, ZOOM_BOUNDS) })
  const show = (slideId: string | undefined): void => {
    // Closed before the show is asked for, so that the request does not come first.
    text.close()
    view.change({ showFrom: slideId })
  }

  // `satisfies` checks each row but keeps the exact names, from which the names of the commands
  // are derived.
  const rows = {
    undo: {
      text: 'undo',
      icon: <Undo2 />,
      shortcut: 'Control+Z',
      isUsable: ({ view: { deck } }) => deck.canUndo,
      run: () => history('undo'),
    },
    redo: {
      text: 'redo',
      icon: <Redo2 />,
      shortcut: ['Control+Y', 'Control+Shift+Z'],
      isUsable: ({ view: { deck } }) => deck.canRedo,
      run: () => history('redo'),
    },
    save: { text: 'save', shortcut: 'Control+S', run: () => void work.save() },
    'save-by-itself': {
      text: 'saveAutomatically',
      icon: <RefreshCw />,
      isOn: () => view.snapshot.savesItself,
      run: () => view.change({ savesItself: !view.snapshot.savesItself }),
    },
    'new-slide': {
      text: 'newSlide',
      icon: <Plus />,
      shortcut: 'Control+M',
      run() {
        // What follows are its words, and not more notes.
        if (isOtherTextField(document.activeElement)) focusCanvas()
        // Takes its turn here and is left out of `IN_TURN`, so that the focus moves at once and
        // only the adding waits. Listed there as well, it would take a turn within a turn.
        return takeTurn(desk, () => addSlide(editor))
      },
    },
    'duplicate-slide': { text: 'duplicate', isUsable: hasSlide, run: () => duplicateSlides(editor) },
    'delete-slide': {
      text: 'delete',
      icon: <Trash2 />,
      // One slide has to remain: of three slides two may go, but with all three selected 3 < 3
      // fails.
      isUsable: ({ view: { deck, slideIds } }) => slideIds.length > 0 && slideIds.length < deck.slides.length,
      run: () => deleteSlides(editor),
    },
    'hide-slide': {
      text: 'leaveOut',
      // On as soon as one of the selected slides is hidden, even if the others are not.
      isOn: ({ view: { deck, slideIds } }) => deck.slides.some(({ id, isHidden }) => slideIds.includes(id) && isHidden === true),
      isUsable: hasSlide,
      run: () => toggleHidden(editor),
    },
    'text-box': {
      text: 'textBox',
      icon: <Type />,
      isUsable: hasSlide,
      isOn: () => canvas.snapshot.tool?.kind === 'shape' && canvas.snapshot.tool.shape === 'textbox',
      run: () => {
        text.close()
        // Any tool in hand is put away by the press; the text box is taken up when there is none.
        canvas.change({ tool: canvas.snapshot.tool ? undefined : { kind: 'shape', shape: 'textbox' } })
      },
    },
    picture: {
      text: 'picture',
      icon: <Image />,
      asksMore: true,
      isUsable: hasSlide,
      run: async () => {
        // Settled before the dialog opens, since the selection or the view may be different by the
        // time a file is picked.
        const place = placeHere(desk)
        const picked = await api.pickPicture()
        if (!picked) return
        // An ending that `imageTypeOf` does not know is passed on as TIFF.
        const file = new Blob([new Uint8Array(picked.bytes)], { type: imageTypeOf(picked.ext) ?? 'image/tiff' })
        // Catches what goes wrong while inserting and shows it as a refusal. A failure of the
        // picking itself is not caught here.
        await insertPicture(desk, file, place).catch(error => editor.store.change({ refusal: pictureFailureText(error) }))
      },
    },
    video: media('video', 'video', <Film />),
    audio: media('sound', 'audio', <Volume2 />),
    model: media('model', 'model', <Box />),
    diagram: {
      text: 'diagram',
      icon: <Workflow />,
      asksMore: true,
      isUsable: hasSlide,
      run: () => view.change({ dialog: 'diagram' }),
    },
    pen: {
      text: 'penDrawing',
      icon: <Pencil />,
      isUsable: hasSlide,
      isOn: isPenOn,
      run() {
        text.close()
        editor.select([])
        // Receives the points of a stroke; the name of the drawing is looked up in the language of
        // `t` at that time.
        const use = (points: readonly Point[]): void => void insertStroke(desk, points, t('drawing'))
        canvas.change({ tool: isPenOn() ? undefined : { kind: 'freehand', isPen: true, use } })
      },
    },
    bold: toggle('bold', 'bold', { icon: <Bold />, shortcut: 'Control+B' }),
    italic: toggle('italic', 'italic', { icon: <Italic />, shortcut: 'Control+I' }),
    underline: toggle('underline', 'underline', { icon: <Underline />, shortcut: 'Control+U' }),
    strike: toggle('strike', 'strike', { icon: <Strikethrough /> }),
    superscript: raise('superscript', 30, <Superscript />),
    subscript: raise('subscript', -25, <Subscript />),
    link: {
      text: 'link',
      shortcut: 'Control+K',
      isUsable: ({ selection }) => selection.length === 1,
      // Sets no link itself, but opens the format panel and names the field that is wanted. Unlike
      // the panel's own button it does not close a panel that is already open.
      run: () => view.change({ panel: 'format', askedField: 'link' }),
    },
    'align-left': alignText('alignLeft', 'left', <AlignLeft />),
    'align-center': alignText('alignCentre', 'center', <AlignCenter />),
    'align-right': alignText('alignRight', 'right', <AlignRight />),
    bullets: list('bulletList', 'char', <List />),
    numbers: list('numberedList', 'number', <ListOrdered />),
    duplicate: {
      text: 'duplicate',
      shortcut: 'Control+D',
      // `now` is a snapshot here and hides the observed one above. No selection is asked for, as
      // the slides can be meant.
      isUsable: now => hasSlide(now) && !now.isWriting,
      // With nothing selected on the slide, the slides themselves are meant.
      run: () => (editor.selection.length > 0 ? duplicateSelected(desk) : duplicateSlides(editor)),
    },
    delete: {
      text: 'delete',
      icon: <Trash2 />,
      isUsable: ({ selection, isWriting }) => !isWriting && selection.length > 0,
      run: () => deleteSelected(editor),
    },
    group: {
      text: 'groupThem',
      icon: <Group />,
      shortcut: 'Control+G',
      // Two or more, and a single one that cannot be grouped blocks it.
      isUsable: ({ selection }) => selection.length > 1 && selection.every(canBeGrouped),
      run: () => group(editor),
    },
    ungroup: {
      text: 'ungroup',
      icon: <Ungroup />,
      shortcut: 'Control+Shift+G',
      // One group among other selected elements is enough.
      isUsable: ({ selection }) => selection.some(({ node }) => node.type === 'group'),
      run: () => ungroup(editor),
    },
    'to-front': order('toFront', 'front'),
    forward: order('forward', 'forward'),
    backward: order('backward', 'backward'),
    'to-back': order('toBack', 'back'),
    'left-edges': arrange('alignLeftEdges', 'left', <AlignStartVertical />),
    middles: arrange('alignMiddles', 'middle', <AlignCenterVertical />),
    'right-edges': arrange('alignRightEdges', 'right', <AlignEndVertical />),
    tops: arrange('alignTops', 'top', <AlignStartHorizontal />),
    centres: arrange('alignCentres', 'centre', <AlignCenterHorizontal />),
    bottoms: arrange('alignBottoms', 'bottom', <AlignEndHorizontal />),
    'spread-across': distribute('spreadAcross', 'x', <AlignHorizontalDistributeCenter />),
    'spread-down': distribute('spreadDown', 'y', <AlignVerticalDistributeCenter />),
    'flip-across': {
      text: 'flipAcross',
      icon: <FlipVertical2 />,
      isUsable: canFlip,
      run: () => void flip(editor, 'h'),
    },
    'flip-down': {
      text: 'flipDown',
      icon: <FlipHorizontal2 />,
      isUsable: canFlip,
      run: () => void flip(editor, 'v'),
    },
    find: {
      text: 'findAndReplace',
      icon: <Search />,
      shortcut: ['Control+F', 'Control+H'],
      isUsable: hasSlide,
      // A count and not a flag: going from 1 to 2 is still a change, so a press is noticed even if
      // the search was asked for before.
      run: () => view.change({ finding: view.snapshot.finding + 1 }),
    },
    format: panel('format', 'format', <SlidersHorizontal />),
    animation: panel('animation', 'animation', <ListVideo />),
    comments: panel('comments', 'comments', <MessageSquare />),
    assistant: panel('assistant', 'assistant', <Sparkles />),
    notes: {
      text: 'notes',
      icon: <NotebookText />,
      isOn: () => view.snapshot.hasNotes,
      run: () => view.change({ hasNotes: !view.snapshot.hasNotes }),
    },
    show: {
      text: 'fromStart',
      icon: <Play />,
      shortcut: 'F5',
      isUsable: hasSlide,
      // Starts at the first slide that is not hidden: with the first hidden and the second not, at
      // the second. If all are hidden, the current slide is taken.
      run: () => show(editor.snapshot.deck.slides.find(({ isHidden }) => !isHidden)?.id ?? editor.snapshot.slideId),
    },
    'presenter-view': {
      text: 'usePresenterView',
      isOn: () => view.snapshot.hasPresenterView,
      run: () => view.change({ hasPresenterView: !view.snapshot.hasPresenterView }),
    },
    'show-here': { text: 'fromHere', shortcut: 'Shift+F5', isUsable: hasSlide, run: () => show(editor.snapshot.slideId) },
    'zoom-in': { text: 'zoomIn', icon: <Plus />, shortcut: ['Control+=', 'Control++'], run: () => zoom(1) },
    'zoom-out': { text: 'zoomOut', icon: <Minus />, shortcut: 'Control+-', run: () => zoom(-1) },
    'zoom-fit': { text: 'fitWindow', shortcut: 'Control+0', run: () => canvas.change({ zoom: undefined }) },
    'zoom-100': { text: 'actualSize', run: () => canvas.change({ zoom: 1 }) },
    'export-pdf': { text: 'exportPdf', isUsable: hasSlide, run: () => void outputDeck(desk, 'exportPdf', () => api.exportPdf()) },
    'export-images': {
      text: 'exportPictures',
      isUsable: hasSlide,
      run: () => void outputDeck(desk, 'exportPictures', () => api.exportImages()),
    },
    print: { text: 'print', asksMore: true, isUsable: hasSlide, run: () => view.change({ dialog: 'print' }) },
    shortcuts: { text: 'shortcuts', shortcut: 'Control+/', run: () => view.change({ dialog: 'shortcuts' }) },
  } satisfies Record<string, Row>
  // `withLayouts` has to work on the rows, whose `isUsable` and `whyNot` take a snapshot; `inTurn`
  // wraps the finished commands and changes nothing but `run`.
  return inTurn(desk, commandsOf(SLIDES_STRINGS, now, withLayouts(rows)))
}

/** What they do, and whether they work, follows from what was done just before. */
const IN_TURN =
  /^(?:undo|redo|duplicate|delete|group|ungroup|(?:duplicate|delete|hide)-slide|bold|italic|underline|strike|superscript|subscript|bullets|numbers)$/

function inTurn<Name extends string>(desk: SlidesDesk, commands: Commands<Name>): Commands<Name> {
  // The inner `run` starts when `takeTurn` calls it, so a toggle reads the look of that moment.
  // Its result is handed on, so a row named in `IN_TURN` should return its promise and not drop it
  // with `void`.
  const waiting = (command: Command): Command => ({ ...command, run: () => takeTurn(desk, () => command.run()) })
  // The pattern is anchored at both ends: `delete-slide` matches through its own part and not
  // through `delete`.
  const entries = Object.entries<Command>(commands).map(([name, command]) => [name, IN_TURN.test(name) ? waiting(command) : command])
  return Object.fromEntries(entries) as Commands<Name>
}

/** While masters and layouts are edited, all other commands wait for the slides. */
const ON_LAYOUTS =
  /^(?:undo|redo|save|save-by-itself|text-box|picture|bold|italic|underline|strike|superscript|subscript|align-.*|bullets|numbers|delete|.*-edges|middles|tops|centres|bottoms|spread-.*|format|zoom-.*|shortcuts)$/

/**
 * Waiting is the default: a new row is blocked during the editing of layouts until its name is
 * added to `ON_LAYOUTS`.
 */
function withLayouts<Name extends string>(rows: Record<Name, Row>): Record<Name, Row> {
  const waiting = (row: Row): Row => ({
    ...row,
    // A row without `isUsable` counts as usable, hence the `true`.
    isUsable: now => !now.view.parts && (row.isUsable?.(now) ?? true),
    // The reason about layouts goes before the row's own, which is asked for only when no layouts
    // are being edited.
    whyNot: now => (now.view.parts ? 'worksAfterDone' : row.whyNot?.(now)),
  })
  // `align-left` passes through `align-.*` and keeps its row, while `new-slide` matches nothing
  // and gets the waiting one.
  const entries = Object.entries<Row>(rows).map(([name, row]) => [name, ON_LAYOUTS.test(name) ? row : waiting(row)])
  return Object.fromEntries(entries) as Record<Name, Row>
}
