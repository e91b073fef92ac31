// @vitest-environment happy-dom
import { act, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { drawForTests } from '../../test/fakes/react-page'
import { startEditorPage } from '.'

drawForTests()

test('a page that cannot be drawn says so, and asks to be loaded again', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  document.body.innerHTML = '<div id="root"></div>'
  const answers = {
    getLanguage: async () => 'en',
    getTheme: async () => 'light',
    onThemeChanged: () => () => undefined,
    onLanguageChanged: () => () => undefined,
    onTaskProgress: () => () => undefined,
    onFilesMade: () => () => undefined,
    onPrinted: () => () => undefined,
    // The page goes on to hear presses in this document, in which later tests run.
    notifyChromePressed: () => undefined,
    loadAgain: vi.fn(),
  }
  function Broken(): never {
    throw new Error('no such shape')
  }
  const root = await act(() => startEditorPage(answers as unknown as Parameters<typeof startEditorPage>[0], () => <Broken />))
  expect(screen.getByText('The document cannot be opened.')).toBeDefined()
  expect(screen.getByText('An unexpected error has occurred. Try again.')).toBeDefined()
  expect(answers.loadAgain).toHaveBeenCalledOnce()
  // It would show the messages of later tests.
  act(() => root.unmount())
})
