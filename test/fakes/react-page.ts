// Around the tests of what React draws: the browser's parts that their environment lacks, and an end that leaves nothing behind.

import { cleanup, configure } from '@testing-library/react'
import { afterEach, beforeEach, vi } from 'vitest'
import { setUiLang } from '../../common'

// A busy machine takes its time; what is there at once waits for nothing.
configure({ asyncUtilTimeout: 30_000 })

/** Called at the top of a test file, below the hooks that end what the components talk to: the last hook runs first. */
export function drawForTests(): void {
  beforeEach(() => {
    Object.assign(HTMLElement.prototype, { showPopover: () => undefined })
    // Else numbers and dates would be written as the machine does.
    document.documentElement.lang = 'en'
  })
  afterEach(() => {
    cleanup()
    // Whole pages are drawn outside of the library's own containers.
    document.body.replaceChildren()
    setUiLang('zh')
    vi.useRealTimers()
    vi.restoreAllMocks()
    vi.unstubAllGlobals()
  })
}
