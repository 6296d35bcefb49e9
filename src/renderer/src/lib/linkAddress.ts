// Addresses of links, as people type them into a dialog.

const MAIL = /^[\w.+-]+@[\w-]+\.[\w.-]+$/
/** A number after the colon is the port of a server. */
const SCHEME = /^[a-z][a-z\d+.-]*:(?!\d)/i

/** With the scheme that was left out; nothing for one without an address behind it. */
export function linkAddress(typed: string): string {
  const address = typed.trim()
  if (!address || /^(?:https?:\/*|mailto:)$/i.test(address)) return ''
  if (MAIL.test(address)) return `mailto:${address}`
  return SCHEME.test(address) ? address : `https://${address}`
}
