// The styles of the document: used by a press, made from the selection, and changed for all of their paragraphs at once.

import { fontStack } from '../../../common'
import { Plus } from 'lucide-react'
import type { Node } from 'prosemirror-model'
import { useDeferredValue, useMemo, useState, type CSSProperties } from 'react'
import type { ListReference, PassthroughBlock, StyleMerge } from '../../../main/docx'
import { useStrings } from '../../../page/strings'
import { Button, Field, PanelGroup, PopoverButton, Segments, TextField } from '../../../page/ui'
import { useStore } from '../../editor'
import { lineOf } from '../editing/input/select-contents'
import type { DocsEditor } from '../editing/editor'
import { withStyleChange } from '../editing/restyling'
import { makeStyle } from '../editing/new-style'
import type { DocumentLook } from '../look/document-look'
import { swappedAlign, type ParagraphAttrs } from '../look/paragraph-look'
import { defaultStyle } from '../records/styles'
import { DOCS_STRINGS } from '../strings'
import { fontsOf, styleName, useStyles } from '../desk/choices'
import type { GroupProps } from './group'
import { ParagraphFields, paragraphValues, type ParagraphValues } from './ParagraphFields'
import { TextFields, type TextValues } from './TextFields'

/**
 * Offers the styles of the document for use and lets the user change the one at the cursor.
 * StyleList applies a style to the selection or makes a new one from it; StyleGroup reads the
 * computed look of the current style and sends each change through editor.restyle to the style
 * itself, so it reaches all paragraphs that have it. An empty styleId stands for text without a
 * style and becomes null wherever the look is asked.
 */
export function StyleList({ desk: { editor, format, actions } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const styleId = useStore(format, now => now.styleId)
  return (
    <div className="panel-group style-list">
      <Segments
        label={t('styles')}
        columns={1}
        value={styleId}
        options={useStyles(editor, t, styleId).map(({ value, label }) => ({
          value,
          label,
          icon: <StylePreview editor={editor} styleId={value} label={label} />,
        }))}
        onPick={value => actions.run(editor.lists.setStyle(value || null))}
      />
      <NewStyle editor={editor} />
    </div>
  )
}

/** In its own letters, but in the size of the list. */
function StylePreview({ editor: { look, lists }, styleId, label }: { editor: DocsEditor; styleId: string; label: string }) {
  const { fontAscii, font, bold, italic, caps } = look.styleText(styleId || null)
  // Undefined leaves a property to the list's own CSS. Small capitals and all capitals need
  // different properties, so a single value of caps sets at most one of them.
  const css: CSSProperties = {
    fontFamily: fontStack([fontAscii, font]),
    fontWeight: bold ? 'bold' : undefined,
    fontStyle: italic ? 'italic' : undefined,
    fontVariantCaps: caps === 'small' ? 'small-caps' : undefined,
    textTransform: caps === 'all' ? 'uppercase' : undefined,
  }
  // Only a style that is tied to a list gets a marker beside its name.
  const list = lists.ofStyle(styleId)
  return (
    <>
      <span style={css}>{label}</span>
      {list && <small>{firstMarker(list, look)}</small>}
    </>
  )
}

/** With the first number at each level above, as in "1.1". */
export function firstMarker({ numId, ilvl }: ListReference, look: DocumentLook): string | undefined {
  // Markers are counted in sequence, so a deep level needs its parents before it: for ilvl 2 the
  // references are levels 0, 1 and 2, and the last marker is the one wanted.
  return look.markers(Array.from({ length: ilvl + 1 }, (_, level) => ({ numId, ilvl: level }))).at(-1)
}

/**
 * The popover is closed first, then the style is made, and the focus goes back to the text only
 * when that has finished.
 */
function NewStyle({ editor }: { editor: DocsEditor }) {
  const t = useStrings(DOCS_STRINGS)
  return (
    <PopoverButton
      label={t('newStyle')}
      button={
        <Button look="quiet" size="small">
          <Plus aria-hidden />
          {t('newStyle')}
        </Button>
      }
    >
      {close => <NewStyleForm onMake={name => (close(), void makeStyle(editor, name).then(() => editor.focus()))} />}
    </PopoverButton>
  )
}

function NewStyleForm({ onMake }: { onMake: (name: string) => void }) {
  const t = useStrings(DOCS_STRINGS)
  const [name, setName] = useState('')
  return (
    <form
      className="panel-form"
      onSubmit={event => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        // A name of spaces only makes nothing, and spaces around a real name are cut off.
        if (name.trim()) onMake(name.trim())
      }}
    >
      <Field label={t('name')}>
        <TextField autoFocus value={name} onChange={event => setName(event.target.value)} />
      </Field>
      <Button type="submit" look="primary" disabled={!name.trim()}>
        {t('makeStyle')}
      </Button>
    </form>
  )
}

/** The style of the paragraph at the cursor. */
export function StyleGroup({ desk: { editor, format } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  // The value is not used; the subscription is what counts. The look and the styles are read
  // straight from the editor below, so without it a restyling would not draw the fields again.
  useStore(editor, ({ state }) => state.doc.attrs.styling)
  const styleId = useStore(format, now => now.styleId)
  const fonts = useMemo(() => fontsOf(editor), [editor])
  const { look, lists, shown } = editor
  // An empty or unknown styleId falls back to the default style. If the document has none either,
  // target names a Normal style, so that a change still has something to be written to.
  const style = shown.styles.get(styleId) ?? defaultStyle(shown.styles)
  const target = style ?? { styleId: 'Normal', name: 'Normal' }
  const text = look.styleText(styleId || null)
  // The empty format leaves out what the paragraph at the cursor sets for itself, so the fields
  // show the style and not that one paragraph.
  const paragraph = look.paragraph({ styleId: styleId || null, list: lists.ofStyle(styleId) ?? null, format: {} })
  // Takes only the properties that are to change; the merge is applied to target, the default
  // style included.
  const change = (merge: StyleMerge): void => void editor.restyle(edits => withStyleChange(edits, target, merge))

  // Only fields that were changed arrive, and undefined means unchanged. Size goes from points to
  // half points, so 10.5 becomes 21. For colour undefined is a real choice, the automatic one, so
  // its presence is tested with "in" and it is written as 'auto'.
  const changeText = ({ font, size, caps, ...rest }: Partial<TextValues>): void => {
    const { colour, ...toggles } = rest
    change({
      rPr: {
        ...toggles,
        ...(font !== undefined && { font }),
        ...(size !== undefined && { sizeHalfPoints: size * 2 }),
        ...(caps !== undefined && { caps }),
        ...('colour' in rest && { color: colour ?? 'auto' }),
      },
    })
  }
  // Lengths arrive in twips and are only renamed. Line spacing depends on its rule: with 'auto' it
  // is a multiple of 240, so 1.5 becomes 360, and otherwise it is passed on as it is. In
  // right-to-left paragraphs the alignment is swapped before it is stored.
  const changeParagraph = ({
    align,
    indentLeft,
    indentRight,
    firstLine,
    before,
    after,
    line,
    lineRule,
    ...toggles
  }: Partial<ParagraphValues>): void =>
    change({
      pPr: {
        ...toggles,
        ...(align && { align: paragraph.isRightToLeft ? swappedAlign(align) : align }),
        ...(indentLeft !== undefined && { leftIndentTwips: indentLeft }),
        ...(indentRight !== undefined && { rightIndentTwips: indentRight }),
        ...(firstLine !== undefined && { firstLineIndentTwips: firstLine }),
        ...(before !== undefined && { spaceBeforeTwips: before }),
        ...(after !== undefined && { spaceAfterTwips: after }),
        ...(line !== undefined && { lineTwips: lineRule === 'auto' ? line * 240 : line, lineRule }),
      },
    })
  // Where the style names no size, 20 half points are assumed, so the field shows 10.
  return (
    <PanelGroup
      title={styleId ? styleName(target.name, t) : t('normalText')}
      aside={<ParagraphCount editor={editor} styleId={styleId} defaultId={style?.styleId} />}
    >
      <TextFields
        values={{
          font: text.fontAscii ?? text.font ?? '',
          size: (text.sizeHalfPoints ?? 20) / 2,
          colour: text.color,
          bold: text.bold,
          italic: text.italic,
          underline: text.underline,
          strike: text.strike,
          caps: text.caps,
        }}
        fonts={fonts}
        onChange={changeText}
      />
      <ParagraphFields values={paragraphValues(paragraph)} onChange={changeParagraph} />
    </PanelGroup>
  )
}

/** Counted when the user rests. */
function ParagraphCount({ editor, styleId, defaultId }: { editor: DocsEditor; styleId: string; defaultId: string | undefined }) {
  const t = useStrings(DOCS_STRINGS)
  const doc = useDeferredValue(useStore(editor, ({ state }) => state.doc))
  // Walks the document only when it, or the style asked for, has changed.
  const count = useMemo(() => countOf(doc, styleId, defaultId), [doc, styleId, defaultId])
  return <span>{t('paragraphCount', { count })}</span>
}

/** Text without a style has the default one, which may also be named. */
function countOf(doc: Node, styleId: string, defaultId: string | undefined): number {
  let count = 0
  doc.descendants(node => {
    // Some lines are kept as a passthrough block instead of a text block; their style is in that
    // block and not in the attributes of the node.
    const line = lineOf(node) && (node.attrs.block as PassthroughBlock)
    // Containers are not counted themselves, but true lets the walk go on into them and reach the
    // paragraphs inside.
    if (!node.isTextblock && !line) return true
    const own = (line ?? (node.attrs as ParagraphAttrs)).styleId ?? ''
    // With styleId '' and defaultId 'Normal', paragraphs without a style and those that name
    // Normal both count.
    if (own === styleId || (styleId === '' && own === defaultId)) count++
    // A paragraph has been counted as a whole, so its text need not be visited.
    return false
  })
  return count
}
