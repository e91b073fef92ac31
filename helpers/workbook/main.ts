// The workbook helper: a program that reads requests from its standard input and answers on its standard output, one JSON object a
// line. It ends with its input.

import { PROTOCOL_VERSION, lineReader, type SidecarRequestLine } from '../../main/xlsx/contract'
import { errorCode, errorText } from '../../common'
import { WorkbookDesk } from './desk'

const desk = new WorkbookDesk()

process.stdin.on(
  'data',
  lineReader(line => void answer(line)),
)
process.stdin.on('end', () => process.exit())
// Whoever asked is gone.
process.stdout.on('error', () => process.exit())

async function answer(line: string): Promise<void> {
  const request = JSON.parse(line) as SidecarRequestLine
  const head = `{"version":${PROTOCOL_VERSION},"requestId":${JSON.stringify(request.requestId)},"ok":`
  try {
    const result = await desk.answer(request)
    process.stdout.write(`${head}true,"result":`)
    process.stdout.write(result)
    process.stdout.write('}\n')
  } catch (error) {
    process.stdout.write(`${head}false,"error":${JSON.stringify({ message: errorText(error), code: errorCode(error) })}}\n`)
  }
}
