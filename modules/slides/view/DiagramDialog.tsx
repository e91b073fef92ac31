// What a diagram shows, and in what form.

import { useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Field, FieldGroup, FormDialog, Segments, TextArea } from '../../../page/ui'
import { insertDiagram } from '../editing/inserting'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import './diagram-dialog.css'

/** By the names that the host knows, with small pictures of them. */
const FORMS = {
  list: ['diagramList', 'M6 5H58V12H6ZM6 15H58V22H6ZM6 25H58V32H6Z'],
  process: ['diagramProcess', 'M4 12H18L23 18L18 24H4ZM22 12H38L43 18L38 24H22L27 18ZM42 12H56L61 18L56 24H42L47 18Z'],
  cycle: ['diagramCycle', 'M25 3H39V11H25ZM45 14H59V22H45ZM25 25H39V33H25ZM5 14H19V22H5Z'],
  pyramid: ['diagramPyramid', 'M32 3L39 12H25ZM24 14H40L47 22H17ZM15 24H49L57 33H7Z'],
  matrix: ['diagramMatrix', 'M8 4H31V17H8ZM33 4H56V17H33ZM8 19H31V32H8ZM33 19H56V32H33Z'],
  venn: [
    'diagramVenn',
    'M16 13a9 9 0 1 0 18 0a9 9 0 1 0 -18 0ZM30 13a9 9 0 1 0 18 0a9 9 0 1 0 -18 0ZM23 23a9 9 0 1 0 18 0a9 9 0 1 0 -18 0Z',
  ],
  hierarchy: ['diagramHierarchy', 'M23 4H41V12H23ZM4 22H20V30H4ZM24 22H40V30H24ZM44 22H60V30H44ZM31.5 12V22M12 22V17H52V22'],
} satisfies Record<string, [SlidesKey, string]>

/**
 * The union of the keys of FORMS. Because the table is checked with satisfies and not annotated,
 * its keys stay literal, so a new row there becomes a new choice here without any other change.
 */
type Form = keyof typeof FORMS

/**
 * Keeps the raw text and derives the items from it at each render, so blank lines and spaces can
 * be typed freely while only the derived list is judged and inserted. The form cannot be submitted
 * while that list is empty, yet any typed character, even a space, already counts as a change.
 */
export function DiagramDialog({ desk, onClose }: { desk: SlidesDesk; onClose: () => void }) {
  const t = useStrings(SLIDES_STRINGS)
  const [form, setForm] = useState<Form>('process')
  const [text, setText] = useState('')
  // One item for each line, trimmed. An empty line gives an empty array, which flatMap drops:
  // "Plan", "", " Do " become ["Plan", "Do"].
  const items = text.split('\n').flatMap(line => line.trim() || [])
  return (
    <FormDialog
      title={t('diagram')}
      cancelLabel={t('cancel')}
      submitLabel={t('insert')}
      isIncomplete={items.length === 0}
      isChanged={text !== ''}
      onCancel={onClose}
      onSubmit={() => {
        // The dialog closes first and does not wait for the insertion, which goes on with the form
        // and items of this render.
        onClose()
        void insertDiagram(desk, form, items)
      }}
    >
      <FieldGroup label={t('diagramForm')}>
        <Segments
          label={t('diagramForm')}
          columns={4}
          value={form}
          options={(Object.keys(FORMS) as Form[]).map(value => {
            // The pair is the key of the label and the path of the picture, drawn in a view box of
            // 64 by 36.
            const [key, path] = FORMS[value]
            return {
              value,
              label: t(key),
              icon: (
                <svg className="diagram-form" viewBox="0 0 64 36" aria-hidden>
                  <path d={path} />
                </svg>
              ),
            }
          })}
          onPick={setForm}
        />
      </FieldGroup>
      <Field label={t('diagramItems')}>
        <TextArea rows={6} autoFocus value={text} onChange={event => setText(event.target.value)} />
      </Field>
    </FormDialog>
  )
}
