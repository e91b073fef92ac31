// Old binary workbooks become workbooks of today.

import { CodedError, errorCode } from '../../../../common'
import type { SidecarRequests, SidecarResults } from '../../../xlsx/contract'
import { XlsxSidecarClient } from './sidecar-client'

/** A damaged file may end the program that reads it. It gets one of its own, so that the workbooks of other tabs stay open. */
export async function convertWorkbook(
  helperPath: string,
  request: SidecarRequests['convert_workbook'],
): Promise<SidecarResults['convert_workbook']> {
  const helper = new XlsxSidecarClient(helperPath)
  try {
    return await helper.request('convert_workbook', request)
  } catch (cause) {
    if (errorCode(cause) !== 'ended') throw cause
    throw new CodedError('damaged', 'The helper ended while it read the workbook', { cause })
  } finally {
    helper.stop()
  }
}
