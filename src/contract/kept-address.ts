import { parseUrl } from './parse-url.ts'

/**
 * An email address as it is kept. Chrome sends "anna@müller.de" as "anna@xn--mller-kva.de", and Firefox as it was typed. A
 * domain that is none stays, and is refused.
 */
export function keptAddress(typed: string): string {
  const address = typed.trim().toLowerCase()
  const [, person, domain] = /^([^@]+)@([\p{L}\p{M}\p{N}.-]+)$/u.exec(address) ?? []
  const url = domain && parseUrl(`http://${domain}`)
  return url ? `${person}@${url.hostname}` : address
}
