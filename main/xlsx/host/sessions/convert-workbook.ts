// Old binary workbooks become workbooks of today.

import { stat } from 'node:fs/promises'
import { CodedError, errorCode } from '../../../../common'
import type { SidecarRequests, SidecarResults } from '../../contract'
import { XlsxSidecarClient } from './sidecar-client'

/** A sound workbook needs a second for a megabyte, and the helper one to start. Damaged ones could keep it busy for minutes. */
const LEAST_TIME_MS = 10_000
const TIME_MS_PER_MB = 10_000

/** A damaged file may end the program that reads it. It gets one of its own, so that the workbooks of other tabs stay open. */
export async function convertWorkbook(
  helperPath: string,
  request: SidecarRequests['convert_workbook'],
  leastTimeMs = LEAST_TIME_MS,
): Promise<SidecarResults['convert_workbook']> {
  const { size } = await stat(request.path)
  const deadline = AbortSignal.timeout(leastTimeMs + Math.ceil((size / 2 ** 20) * TIME_MS_PER_MB))
  const helper = new XlsxSidecarClient(helperPath)
  try {
    return await helper.request('convert_workbook', request, deadline)
  } catch (cause) {
    if (errorCode(cause) !== 'ended' && !deadline.aborted) throw cause
    throw new CodedError('damaged', 'The helper ended, or found no end, while it read the workbook', { cause })
  } finally {
    helper.stop()
  }
}
