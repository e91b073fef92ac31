// Changes to templates, one at a time, and what keeps the last one from being done.

import { useState } from 'react'
import type { FileTemplateResult } from '../../../main/service/records/file-templates'
import type { TemplateTextKey } from './strings'
import { ERROR_KEYS } from './words'

export interface TemplateWork {
  error?: TemplateTextKey
  isBusy: boolean
  /** Answers what was done; nothing when it failed or the user thought better of it. */
  run: <Value>(work: () => Promise<FileTemplateResult<Value>>) => Promise<Value | undefined>
}

export function useTemplateWork(): TemplateWork {
  const [error, setError] = useState<TemplateTextKey>()
  const [isBusy, setBusy] = useState(false)
  return {
    error,
    isBusy,
    async run(work) {
      setBusy(true)
      setError(undefined)
      const answer = await work().catch((broken: unknown) => {
        console.error('A request about templates broke.', broken)
        return { ok: false, code: 'failed' } as const
      })
      setBusy(false)
      if (answer.ok) return answer.value
      if (answer.code !== 'canceled') setError(ERROR_KEYS[answer.code])
      return undefined
    },
  }
}
