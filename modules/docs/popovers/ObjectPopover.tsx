// Opened by a double click or Enter on something that the text only shows: its data, its equation.

import { Plus } from 'lucide-react'
import { useEffect, useMemo, useRef, useState, type ClipboardEvent, type FormEvent } from 'react'
import { copiedRange } from '../../../main/charts/edit'
import { useStrings } from '../../../page/strings'
import { Button, Checkbox, Field, Option, Segments, TextField } from '../../../page/ui'
import { useStore } from '../../editor'
import { CursorPopover } from './CursorPopover'
import { DOCS_STRINGS } from '../strings'
import type { DocsDesk } from '../desk/desk'
import {
  chartAt,
  dataOf,
  kindOf,
  lookOf,
  setChart,
  withData,
  withKind,
  withLook,
  withPasted,
  type ChartData,
} from '../editing/objects/chart'
import { equationAt, ommlOf, putEquation } from '../editing/objects/equation'
import './objects.css'

type ObjectProps = DocsDesk & { onClose: () => void }

const KINDS = ['column', 'bar', 'line', 'pie'] as const

export function useOpening({ editor, view }: DocsDesk): void {
  useEffect(() => {
    const { dom } = editor.view
    const open = (event: Event): void => {
      const { state } = editor.view
      const opens = chartAt(state, editor.shown) !== undefined || equationAt(state) !== undefined
      if (!opens || editor.isReadOnly || (event instanceof KeyboardEvent && event.key !== 'Enter')) return
      event.preventDefault()
      event.stopPropagation()
      view.change({ dialog: 'object' })
    }
    // Before the editor, for which Enter is a new paragraph.
    dom.addEventListener('keydown', open, true)
    dom.addEventListener('dblclick', open, true)
    return () => {
      dom.removeEventListener('keydown', open, true)
      dom.removeEventListener('dblclick', open, true)
    }
  }, [editor, view])
}

export function ObjectPopover(props: ObjectProps) {
  const { state } = props.editor.view
  return chartAt(state, props.editor.shown) ? <ChartPopover {...props} /> : <EquationPopover {...props} />
}

function ChartPopover({ editor, onClose }: ObjectProps) {
  const t = useStrings(DOCS_STRINGS)
  const chart = useStore(editor, ({ state }) => chartAt(state, editor.shown))
  const data = useMemo(() => chart && dataOf(chart), [chart])
  if (!chart) return null
  if (!data) return <FixedChart editor={editor} onClose={onClose} />
  const kind = kindOf(chart)
  const look = lookOf(chart)
  const put = (next: ChartData): void => void editor.run(setChart(withData(chart, next)))
  const setCell = (row: number, column: number, text: string): void => put(data.with(row, data[row]!.with(column, text)))
  const onPaste = (event: ClipboardEvent): void => {
    const range = copiedRange(event.clipboardData.getData('text/plain'))
    const cell = (event.target as HTMLElement).closest('td')
    if (!range || !cell) return
    event.preventDefault()
    const place = { row: (cell.parentElement as HTMLTableRowElement).rowIndex, col: cell.cellIndex }
    void editor.run(setChart(withPasted(chart, range, place)))
  }
  return (
    <CursorPopover editor={editor} label={t('chartData')} onClose={onClose}>
      <div className="chart-data">
        <Segments
          label={t('chartKind')}
          value={KINDS.find(one => one === kind)}
          options={KINDS.map(one => ({ value: one, label: t(`chart-${one}`), isDisabled: !kind }))}
          onPick={picked => editor.run(setChart(withKind(chart, picked)))}
        />
        {!kind && <p>{t('chartKindFixed')}</p>}
        <Field label={t('title')}>
          <CellField text={look.title} label={t('title')} onText={title => editor.run(setChart(withLook(chart, { title })))} />
        </Field>
        <table onPaste={onPaste}>
          <tbody>
            {data.map((row, at) => (
              <tr key={at}>
                {row.map((text, column) => (
                  <td key={column}>
                    {(at > 0 || column > 0) && (
                      <CellField
                        text={text}
                        label={`${row[0] ?? ''} ${data[0]![column] ?? ''}`.trim()}
                        onText={next => setCell(at, column, next)}
                      />
                    )}
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
        <Option>
          <Checkbox checked={look.hasLabels} onChange={() => editor.run(setChart(withLook(chart, { hasLabels: !look.hasLabels })))} />
          {t('dataLabels')}
        </Option>
        <div className="chart-data-actions">
          <Button size="small" onClick={() => put([...data, data[0]!.map(() => '')])}>
            <Plus />
            {t('addRow')}
          </Button>
          <Button size="small" onClick={() => put(data.map(row => [...row, '']))}>
            <Plus />
            {t('addColumn')}
          </Button>
        </div>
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

/** The chart hears of it when the field is left, or at Enter. */
function CellField({ text, label, onText }: { text: string; label: string; onText: (text: string) => void }) {
  const [typed, setTyped] = useState<string>()
  const apply = (): void => {
    if (typed !== undefined && typed !== text) onText(typed)
    setTyped(undefined)
  }
  return (
    <TextField
      dir="auto"
      data-typed
      aria-label={label}
      value={typed ?? text}
      onChange={event => setTyped(event.target.value)}
      onBlur={apply}
      onKeyDown={event => event.key === 'Enter' && apply()}
    />
  )
}

export function EquationPopover({ editor, actions, onClose }: ObjectProps) {
  const t = useStrings(DOCS_STRINGS)
  const [text, setText] = useState(() => equationAt(editor.view.state) ?? '')
  const [isWrong, setWrong] = useState(false)
  const onSubmit = async (event: FormEvent): Promise<void> => {
    event.preventDefault()
    const omml = text.trim() ? await ommlOf(text) : undefined
    if (!omml) return setWrong(true)
    onClose()
    actions.run(putEquation(omml))
  }
  return (
    <CursorPopover editor={editor} label={t('equation')} onClose={onClose}>
      <form className="place-form" onSubmit={event => void onSubmit(event)}>
        <TextField
          autoFocus
          dir="ltr"
          spellCheck={false}
          aria-label={t('equation')}
          aria-invalid={isWrong}
          value={text}
          onChange={event => {
            setText(event.target.value)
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
    let isOver = false
    void import('temml').then(({ default: temml }) => {
      if (isOver || !place.current) return
      try {
        temml.render(text, place.current, { displayMode: true, throwOnError: true })
      } catch {
        // The equation is not finished yet.
      }
    })
    return () => void (isOver = true)
  }, [text])
  return <div ref={place} className="equation-preview" />
}
