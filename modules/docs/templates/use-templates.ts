/*
 * Reads the list of templates on mount and again whenever the api reports a change. Each answer
 * replaces the whole state, so a list and a failure are not held together, and an early list goes
 * when a later reading fails.
 */
import { useCallback, useEffect, useState } from 'react'
import type { FileTemplateEntry } from '../../../main/service/records/file-templates'
import type { DocsDesk } from '../desk/desk'
import type { TemplateTextKey } from './strings'
import { ERROR_KEYS } from './words'

interface Templates {
  /** Nothing before the first answer. */
  templates?: readonly FileTemplateEntry[]
  failure?: TemplateTextKey
  load: () => void
}

/** The list follows every change, also those made elsewhere and a sign-in. */
export function useTemplates(api: DocsDesk['api']): Templates {
  const [known, setKnown] = useState<Omit<Templates, 'load'>>({})
  // Depends on api alone, so the effect below subscribes once for each api and not on each render.
  const load = useCallback(() => {
    api.listFileTemplates().then(
      answer =>
        setKnown(answer.ok ? { templates: answer.value } : { failure: answer.code === 'canceled' ? undefined : ERROR_KEYS[answer.code] }),
      (broken: unknown) => {
        // Reached when the request itself rejects; a refusal by the service arrives as an answer
        // with a code instead.
        console.error('The templates could not be read.', broken)
        setKnown({ failure: 'templateFailed' })
      },
    )
  }, [api])
  // Returns what the subscription gives back as the effect's cleanup, so the listener goes with
  // the component or the old api.
  useEffect(() => {
    load()
    return api.onFileTemplatesChanged(load)
  }, [api, load])
  return { ...known, load }
}
