import type { SheetsApi } from '../../../bridge'
import type { WorkbookFormulaCellsRequest, WorkbookFormulaCellsResult } from '../../../main/xlsx/contract'

/** The cells of a sheet in the file that have formulas. */
export async function readFormulaCells(
  api: Pick<SheetsApi, 'readFormulaCells'>,
  request: WorkbookFormulaCellsRequest,
): Promise<WorkbookFormulaCellsResult['cells']> {
  const result = JSON.parse(new TextDecoder().decode(await api.readFormulaCells(request))) as WorkbookFormulaCellsResult
  return result.cells
}
