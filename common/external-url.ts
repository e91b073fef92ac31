// Addresses that may be handed to the system's browser or mail program.

const WEB = ['http:', 'https:']
export const WEB_AND_MAIL = [...WEB, 'mailto:']

/** The text as it was given, or nothing when it is no whole address of an allowed scheme. */
export function safeExternalUrl(url: unknown, allowedProtocols: readonly string[] = WEB): string | undefined {
  if (typeof url !== 'string' || !URL.canParse(url)) return undefined
  return allowedProtocols.includes(new URL(url).protocol) ? url : undefined
}

/** Mail programs may add the files that such a field names to the letter. */
const NAMES_FILE = /attach/i

/** Takes an address as `URL` writes it. */
export function withoutAttachments(mailAddress: string): string {
  const [receivers = '', fields = ''] = mailAddress.split(/\?(.*)/s)
  const namesFile = (field: string): boolean => [...new URLSearchParams(field).keys()].some(name => NAMES_FILE.test(name))
  const kept = fields.split('&').filter(field => !namesFile(field))
  return kept.join('') === '' ? receivers : `${receivers}?${kept.join('&')}`
}

/** They turn the direction of writing: an address, or the end of a file's name, could read as another one. */
export const TURNING_SIGNS = /[\u202a-\u202e\u2066-\u2069]/g

/** As browsers write it. */
export function readableAddress(address: string): string {
  return address.replace(TURNING_SIGNS, encodeURIComponent)
}

/** What is shown over a link: where it leads, before what its document says of it, which may be the address of somebody else. */
export function linkTip(address: string, remark = ''): string {
  if (address === '' || address.startsWith('#')) return remark || address
  const shown = readableAddress(address)
  return remark === '' || remark === address ? shown : `${shown}\n${remark}`
}
