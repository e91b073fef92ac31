// What a press on a content control or a field of a form offers: its list, a day for its date, or room for its text.

import type { EditorView } from 'prosemirror-view'
import { useEffect, useRef, useState, type FormEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, Menu, MenuItem, TextField, useWriting } from '../../../page/ui'
import { DOCS_STRINGS } from '../strings'
import { CursorPopover } from './CursorPopover'
import type { DocsDesk } from '../desk/desk'
import type { DocsEditor } from '../editing/editor'
import { asks, controlAt, dateFormatOf, itemsOf, pressedControl, setControl, type ControlHere } from '../editing/input/controls'
import { answerField, formFieldHere, goBehindField, type FormField } from '../editing/input/form-fields'
import { toNextField } from '../editing/input/form-steps'
import { BLANKS } from '../records/runs'
import { writtenDate } from './written-date'

interface Pressed {
  here: ControlHere | { field: FormField; at: number }
  /** Below it. */
  at: { x: number; y: number }
}

/** While a year is typed, its first digits make a date, too. */
const FIRST_DAY = '1000'

export function ControlChoices({ desk: { editor } }: { desk: DocsDesk }) {
  const [pressed, setPressed] = useState<Pressed>()
  const { view } = editor
  useEffect(() => {
    const open = ({ target }: MouseEvent): void => {
      const control = view.editable ? pressedControl(view, target) : undefined
      const { from, to, empty } = view.state.selection
      // Who selects some of its letters means these.
      const isMeant = control && (empty || (from === control.from && to === control.to))
      const field = view.editable && (target as Element).closest('[data-piece]') ? formFieldHere(view.state) : undefined
      const here = field ?? (isMeant ? control : undefined)
      if (!here) return setPressed(undefined)
      const { left: x, bottom: y } = (target as Element).getBoundingClientRect()
      setPressed({ here, at: { x, y } })
    }
    const reach = ({ key }: KeyboardEvent): void => {
      if (key === 'Tab' && (editor.freedom === 'forms' || formFieldHere(view.state))) setPressed(selectedHere(view))
    }
    view.dom.addEventListener('click', open)
    view.dom.addEventListener('keydown', reach)
    return () => {
      view.dom.removeEventListener('click', open)
      view.dom.removeEventListener('keydown', reach)
    }
  }, [editor, view])
  if (!pressed) return null

  const { here, at } = pressed
  const close = (): void => setPressed(undefined)
  const answer = (text: string): void => {
    editor.run('field' in here ? answerField(here.at, text) : setControl(here, text))
    if (editor.freedom !== 'forms') editor.run(goBehindField)
    editor.focus()
  }
  const items = 'field' in here ? here.field.items : itemsOf(here)
  if (items.length > 0) {
    return (
      <Menu anchor={view.dom} at={at} onClose={close}>
        {items.map((item, index) => (
          <MenuItem key={index} onPick={() => answer(item)}>
            {item}
          </MenuItem>
        ))}
      </Menu>
    )
  }
  if ('field' in here) {
    const fill = (text: string): void => void editor.run(answerField(here.at, text))
    const goOn = (direction: 1 | -1): void => {
      editor.run(toNextField(direction, editor.freedom === 'forms' ? editor.isForm : undefined))
      editor.focus()
      setPressed(selectedHere(view))
    }
    return here.field.kind === 'text' ? (
      <TextAnswer key={here.at} editor={editor} {...here} onAnswer={answer} onFill={fill} onClose={close} onTab={goOn} />
    ) : null
  }
  const date = asks(here) ? dateFormatOf(here) : undefined
  if (!date) return null
  const written = (day: string): string => writtenDate(day, date.format, date.language)
  return (
    <DateAnswer
      key={here.from}
      editor={editor}
      onAnswer={day => answer(written(day))}
      onFill={day => void editor.run(setControl(here, written(day)))}
      onClose={close}
    />
  )
}

/** A day that is picked is the answer. One that is typed waits for Enter, which would else begin a new line in the text. */
function DateAnswer({ editor, onAnswer, onFill, onClose }: Pick<TextAnswerProps, 'editor' | 'onAnswer' | 'onFill' | 'onClose'>) {
  const t = useStrings(DOCS_STRINGS)
  const typed = useRef<string>(undefined)
  const leave = (): void => {
    onClose()
    if (typed.current && typed.current >= FIRST_DAY) onFill(typed.current)
  }
  useWriting(leave)
  const finish = (day: string): void => {
    if (day < FIRST_DAY) return
    onClose()
    onAnswer(day)
  }
  return (
    <CursorPopover editor={editor} label={t('date')} onClose={leave}>
      <TextField
        type="date"
        autoFocus
        aria-label={t('date')}
        onKeyDown={event => {
          const { value } = event.currentTarget
          if (event.key !== 'Enter') return void (typed.current = event.key === 'Escape' ? undefined : value)
          // The text has the keyboard by then, and would get a new line.
          event.preventDefault()
          finish(value)
        }}
        onChange={({ target: { value } }) => {
          if (typed.current === undefined) finish(value)
          else typed.current = value
        }}
      />
    </CursorPopover>
  )
}

/** What the tab key has led to. */
function selectedHere(view: EditorView): Pressed | undefined {
  const { doc, selection } = view.state
  const { from, to } = selection
  const control = controlAt(doc, from)
  const here = formFieldHere(view.state) ?? (control?.from === from && control.to === to ? control : undefined)
  const { left: x, bottom: y } = view.coordsAtPos(from, 1)
  return here && { here, at: { x, y } }
}

interface TextAnswerProps {
  editor: DocsEditor
  field: FormField
  /** The user goes on in the text. */
  onAnswer: (text: string) => void
  /** He goes on elsewhere. */
  onFill: (text: string) => void
  onClose: () => void
  /** After the answer. */
  onTab: (direction: 1 | -1) => void
}

/** Only the escape key gives up what was typed: a press on the next field keeps it, and so do saving and closing. */
function TextAnswer({ editor, field, onAnswer, onFill, onClose, onTab }: TextAnswerProps) {
  const t = useStrings(DOCS_STRINGS)
  // An empty field is as wide as some blanks.
  const [text, setText] = useState(field.text.trim())
  const isGivenUp = useRef(false)
  const leave = (): void => {
    onClose()
    if (!isGivenUp.current && text !== field.text.trim()) onFill(text || BLANKS)
  }
  useWriting(leave)
  const onSubmit = (event: FormEvent): void => {
    event.preventDefault()
    onClose()
    onAnswer(text || BLANKS)
  }
  return (
    <CursorPopover editor={editor} label={t('formField')} onClose={leave}>
      <form className="place-form" onSubmit={onSubmit} onKeyDown={({ key }) => (isGivenUp.current = key === 'Escape')}>
        <TextField
          autoFocus
          dir="auto"
          aria-label={t('formField')}
          maxLength={field.mostLetters}
          value={text}
          onFocus={event => event.target.select()}
          onChange={event => setText(event.target.value)}
          onKeyDown={event => {
            if (event.key !== 'Tab') return
            event.preventDefault()
            leave()
            onTab(event.shiftKey ? -1 : 1)
          }}
        />
        <div className="place-form-actions">
          <Button type="submit" look="primary" size="small">
            {t('apply')}
          </Button>
        </div>
      </form>
    </CursorPopover>
  )
}
