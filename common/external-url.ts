// Addresses that may be handed to the system's browser or mail program.

const WEB = ['http:', 'https:']
export const WEB_AND_MAIL = [...WEB, 'mailto:']

/** The text as it was given, or nothing when it is no whole address of an allowed scheme. */
export function safeExternalUrl(url: unknown, allowedProtocols: readonly string[] = WEB): string | undefined {
  if (typeof url !== 'string' || !URL.canParse(url)) return undefined
  return allowedProtocols.includes(new URL(url).protocol) ? url : undefined
}

/** What is shown over a link: where it leads, before what its document says of it, which may be the address of somebody else. */
export function linkTip(address: string, remark = ''): string {
  if (address === '' || address.startsWith('#')) return remark || address
  return remark === '' || remark === address ? address : `${address}\n${remark}`
}
