// @vitest-environment happy-dom
import { cleanup, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { LocaleProvider } from '../../../../page/strings'
import { drawForTests } from '../../../../test/fakes/react-page'
import { Store } from '../../../editor'
import type { Desk } from '../../desk/desk'
import { ProtectionPanel } from './ProtectionPanel'

drawForTests()

test('whoever has no password for a sheet cannot open its cells either', () => {
  for (const hasPassword of [false, true]) {
    // Just enough of a workbook for the panel: `isProtected` is true, and every other feature is
    // an empty list.
    const book = {
      feature: (_: unknown, name: string) => name === 'isProtected' || [],
      fileSheet: () => ({ sheetProtection: { hasPassword } }),
    }
    const editor = Object.assign(new Store({ sheetId: 'One', workbook: {} }), { book, file: { record: {} } })
    render(
      <LocaleProvider initial="en">
        <ProtectionPanel desk={{ editor } as unknown as Desk} />
      </LocaleProvider>,
    )
    // The button to add a range must be missing exactly when there is a password.
    expect(screen.queryByRole('button', { name: 'Add' }) === null).toBe(hasPassword)
    // The button of the first round would otherwise still be found in the second.
    cleanup()
  }
})
