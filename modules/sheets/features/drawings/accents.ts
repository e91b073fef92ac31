// The colours that series, slices and shapes take by themselves: those of the workbook's theme.

import type { SheetsEditor } from '../../editor/sheets-editor'

const USUAL = ['#4472c4', '#ed7d31', '#a5a5a5', '#ffc000', '#5b9bd5', '#70ad47']

export function accentsOf({ file }: SheetsEditor): readonly string[] {
  return file.record.themeColors?.slice(4, 10) ?? USUAL
}
