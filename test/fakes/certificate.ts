// A key and a certificate for https://127.0.0.1, written by hand: Node reads certificates, but makes none.

import { generateKeyPairSync, sign } from 'node:crypto'

const DAY_MS = 86_400_000

const [SEQUENCE, SET, INTEGER, BITS, BYTES, NAME, TEXT, TIME] = [0x30, 0x31, 2, 3, 4, 6, 12, 23]
const [VERSION, EXTENSIONS, IP_ADDRESS] = [0xa0, 0xa3, 0x87]
const COMMON_NAME = entry(NAME, Buffer.from('550403', 'hex'))
const OTHER_NAMES = entry(NAME, Buffer.from('551d11', 'hex'))
const SIGNED_BY_CURVE = entry(SEQUENCE, entry(NAME, Buffer.from('2a8648ce3d040302', 'hex')))

/** In the form "PEM". The certificate holds since yesterday and until tomorrow, and vouches for itself. */
export function localCertificate(): { key: string; cert: string } {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const name = entry(SEQUENCE, entry(SET, entry(SEQUENCE, COMMON_NAME, entry(TEXT, Buffer.from('localhost')))))
  const content = entry(
    SEQUENCE,
    entry(VERSION, entry(INTEGER, Buffer.of(2))),
    entry(INTEGER, Buffer.of(1)),
    SIGNED_BY_CURVE,
    name,
    entry(SEQUENCE, timeFromNow(-DAY_MS), timeFromNow(DAY_MS)),
    name,
    publicKey.export({ format: 'der', type: 'spki' }),
    entry(
      EXTENSIONS,
      entry(SEQUENCE, entry(SEQUENCE, OTHER_NAMES, entry(BYTES, entry(SEQUENCE, entry(IP_ADDRESS, Buffer.of(127, 0, 0, 1)))))),
    ),
  )
  const signature = entry(BITS, Buffer.of(0), sign('sha256', content, privateKey))
  const text = entry(SEQUENCE, content, SIGNED_BY_CURVE, signature).toString('base64').replace(/.{64}/g, '$&\n')
  return {
    key: privateKey.export({ format: 'pem', type: 'pkcs8' }) as string,
    cert: `-----BEGIN CERTIFICATE-----\n${text}\n-----END CERTIFICATE-----\n`,
  }
}

function entry(kind: number, ...parts: readonly Buffer[]): Buffer {
  const content = Buffer.concat(parts)
  const { length } = content
  // A long one tells first how many bytes its length takes.
  const written = length < 0x80 ? [length] : length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff]
  return Buffer.concat([Buffer.of(kind, ...written), content])
}

function timeFromNow(ms: number): Buffer {
  const digits = new Date(Date.now() + ms).toISOString().replace(/\D/g, '').slice(2, 14)
  return entry(TIME, Buffer.from(`${digits}Z`))
}
