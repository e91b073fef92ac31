// Opened by a double click or Enter on something that the text only shows: its data, its equation.

import { useEffect, useMemo, useRef, useState, type FormEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { AppliedText, Checkbox, Field, KeepingKeys, Option, Segments, TextField } from '../../../page/ui'
import { ChartTable, useStore } from '../../editor'
import { CursorPopover } from './CursorPopover'
import { DOCS_STRINGS } from '../strings'
import type { DocsDesk } from '../desk/desk'
import { SAMPLE, chartAt, dataOf, kindOf, lookOf, setChart, withData, withKind, withLook } from '../editing/objects/chart'
import { equationAt, ommlOf, putEquation } from '../editing/objects/equation'
import './objects.css'

/**
 * A double click or Enter on a selected chart or equation opens the dialog, and the selection then
 * decides which panel is shown. Chart edits are applied to the document at once and come back
 * through the store, so the panel stays open and shows the result. An equation is held as text
 * until it is submitted, and replaces the old one only if it can be converted. The preview draws
 * that text separately and changes nothing in the document.
 */
type ObjectProps = DocsDesk & { onClose: () => void }

const KINDS = ['column', 'bar', 'line', 'pie'] as const

export function useOpening({ editor, view }: DocsDesk): void {
  useEffect(() => {
    const { dom } = editor.view
    const open = (event: Event): void => {
      const { state } = editor.view
      const opens = chartAt(state, editor.shown) !== undefined || equationAt(state) !== undefined
      // Other keys, and events with neither a chart nor an equation selected, go on to the editor
      // untouched.
      if (!opens || editor.isReadOnly || (event instanceof KeyboardEvent && event.key !== 'Enter')) return
      event.preventDefault()
      event.stopPropagation()
      view.change({ dialog: 'object' })
    }
    // Before the editor, for which Enter is a new paragraph.
    dom.addEventListener('keydown', open, true)
    dom.addEventListener('dblclick', open, true)
    return () => {
      // The capture flag must be the same as when the listener was added, or the listener would
      // stay.
      dom.removeEventListener('keydown', open, true)
      dom.removeEventListener('dblclick', open, true)
    }
  }, [editor, view])
}

/**
 * Whatever is not a chart gets the equation panel, which starts empty if no equation is selected.
 */
export function ObjectPopover(props: ObjectProps) {
  const { state } = props.editor.view
  return chartAt(state, props.editor.shown) ? <ChartPopover {...props} /> : <EquationPopover {...props} />
}

function ChartPopover({ editor, onClose }: ObjectProps) {
  const t = useStrings(DOCS_STRINGS)
  const chart = useStore(editor, ({ state }) => chartAt(state, editor.shown))
  const { theme } = editor.look.chartPart('')
  // Stays undefined for a chart whose data do not fit the table; such a chart gets the fixed panel
  // below.
  const data = useMemo(() => chart && dataOf(chart, theme), [chart, theme])
  const [place, setPlace] = useState({ series: 0, row: 0 })
  // The chart can go while the panel is open, for example when the selection moves. These returns
  // stand after the hooks, which React needs in the same order on each render.
  if (!chart) return null
  if (!data) return <FixedChart editor={editor} onClose={onClose} />
  const kind = kindOf(chart)
  const look = lookOf(chart)
  // Title and table edits start from the chart as it is when they are applied, so that they do not
  // undo a change made since the last render. The rendered chart is only the fallback.
  const chartNow = (): string => chartAt(editor.view.state, editor.shown) ?? chart
  return (
    <CursorPopover editor={editor} label={t('chartData')} onClose={onClose}>
      <div className="chart-fields">
        <Segments
          label={t('chartKind')}
          value={KINDS.find(one => one === kind)}
          options={KINDS.map(one => ({ value: one, label: t(`chart-${one}`), isDisabled: !kind }))}
          onPick={picked => editor.run(setChart(withKind(chart, picked)))}
        />
        {!kind && <p>{t('chartKindFixed')}</p>}
        <Field label={t('title')}>
          <AppliedText
            value={look.title}
            placeholder={t('none')}
            onApply={title => editor.run(setChart(withLook(chartNow(), { title })))}
          />
        </Field>
        <ChartTable
          chart={data}
          place={place}
          onPlace={setPlace}
          sample={SAMPLE}
          onEdit={change => void editor.run(setChart(withData(chartNow(), change(dataOf(chartNow(), theme) ?? data))))}
        />
        <Option>
          <Checkbox checked={look.hasLabels} onChange={() => editor.run(setChart(withLook(chart, { hasLabels: !look.hasLabels })))} />
          {t('dataLabels')}
        </Option>
      </div>
    </CursorPopover>
  )
}

function FixedChart({ editor, onClose }: Pick<ObjectProps, 'editor' | 'onClose'>) {
  const t = useStrings(DOCS_STRINGS)
  return (
    <CursorPopover editor={editor} label={t('chartData')} onClose={onClose}>
      <p>{t('chartDataFixed')}</p>
    </CursorPopover>
  )
}

export function EquationPopover({ editor, actions, onClose }: ObjectProps) {
  const t = useStrings(DOCS_STRINGS)
  const [text, setText] = useState(() => equationAt(editor.view.state) ?? '')
  const [isWrong, setWrong] = useState(false)
  const [isDrawing, setDrawing] = useState(false)
  const onSubmit = async (event: FormEvent): Promise<void> => {
    event.preventDefault()
    // Blank text is refused before any conversion starts.
    if (!text.trim()) return setWrong(true)
    // What is typed from now on is for the document.
    setDrawing(true)
    // The flag is cleared on failure too, or KeepingKeys would stay mounted. The panel closes only
    // after a good result, so refused text can still be corrected.
    const omml = await ommlOf(text).finally(() => setDrawing(false))
    if (!omml) return setWrong(true)
    onClose()
    actions.run(putEquation(omml))
  }
  return (
    <CursorPopover editor={editor} label={t('equation')} onClose={onClose}>
      <form className="place-form" onSubmit={event => void onSubmit(event)}>
        {isDrawing && <KeepingKeys />}
        <TextField
          autoFocus
          dir="ltr"
          spellCheck={false}
          aria-label={t('equation')}
          aria-invalid={isWrong}
          value={text}
          onChange={event => {
            setText(event.target.value)
            // The mark belongs to the text that was refused, so the next change takes it away.
            setWrong(false)
          }}
        />
        <Preview text={text} />
        <p role={isWrong ? 'alert' : undefined} data-failure={isWrong ? '' : undefined}>
          {t(isWrong ? 'equationWrong' : 'equationHint')}
        </p>
      </form>
    </CursorPopover>
  )
}

/** The equation while it is typed; the last one that could be read stays. */
function Preview({ text }: { text: string }) {
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Loading temml is asynchronous. If the text changes or the panel closes meanwhile, the
    // cleanup sets this flag, and the outdated run draws nothing.
    let isOver = false
    void import('temml').then(({ default: temml }) => {
      if (isOver || !place.current) return
      try {
        // Without throwOnError, temml would draw the faulty source as an error instead of raising
        // one for the catch.
        temml.render(text, place.current, { displayMode: true, throwOnError: true })
      } catch {
        // The equation is not finished yet.
      }
    })
    return () => void (isOver = true)
  }, [text])
  return <div ref={place} className="equation-preview" />
}
