/*
 * Turns a deed record into an SVG page and that page into a data URL for an image. The record
 * becomes labelled rows, each value is wrapped into lines, and each line is escaped as it is
 * written. A running `y` places the rows and then decides the page's height, so the rows have to
 * be written before the frames, the seal and the footer can be placed.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { Deed } from '#model/records/property/deed.ts'
import { isoDay } from '#platform/file-names.ts'

const entities: Readonly<Record<string, string>> = { '&': 'amp', '<': 'lt', '>': 'gt', '"': 'quot', "'": 'apos' }

/** Control signs and halves of characters: a drawing that has one of them can't be shown at all. */
const forbidden = /[^\t\n\r\u{20}-\u{D7FF}\u{E000}-\u{FFFD}\u{10000}-\u{10FFFF}]/gu

/**
 * One pass replaces the signs, so the `&` of a new entity isn't escaped again.
 */
function escapeXml(value: unknown): string {
  return String(value)
    .replace(forbidden, '')
    .replace(/[&<>"']/g, (sign) => `&${entities[sign]};`)
}

/** Breaks a text into lines of so many characters; a word that is longer than a line is cut between characters. */
export function wrapText(text: string, width = 30): string[] {
  // Lines are kept as arrays of whole characters, so that `length` counts an emoji as one and a
  // cut can't split its surrogate pair. `width` has to be above zero, or the inner loop wouldn't
  // advance.
  const lines: string[][] = []
  for (const word of text.split(/\s+/)) {
    const characters = Array.from(word.replace(forbidden, ''))
    for (let start = 0; start < characters.length; start += width) {
      const piece = characters.slice(start, start + width)
      const line = lines.at(-1)
      // The 1 is the space between words: after "one two" (7), "three" makes 7 + 1 + 5 = 13, which
      // still fits in 30.
      if (line && line.length + 1 + piece.length <= width) line.push(' ', ...piece)
      else lines.push(piece)
    }
  }
  // Blank text leaves no lines, since empty words have no pieces; this gives such a row its words.
  return lines.length > 0 ? lines.map((line) => line.join('')) : ['Not recorded']
}

function deedRows(deed: Deed, units: number): [label: string, value: string][] {
  const { totalCopper, purchasedQuantity, unitCopper, campaignDay, purchasedAt, transferId, previousDeedId } = deed
  const rows: [string, string][] = [
    ['PROPERTY', deed.propertyName],
    ['LOCATION AT PURCHASE', deed.location],
    ['REGISTERED HOLDER', deed.ownerName],
    ['ORIGINAL BUYER', deed.buyerName],
    ['CONSIDERATION', `${formatCopper(totalCopper)} paid for ${purchasedQuantity} · ${formatCopper(unitCopper)} each`],
    ['RECORDED', `Campaign day ${campaignDay} · ${isoDay(purchasedAt)}`],
    ['THIS DEED COVERS', countOf(units, 'property unit')],
    ['PURCHASE RECEIPT', deed.transactionId],
    ['DEED REGISTER', deed.id],
  ]
  // A missing previous deed becomes an empty text, which is then drawn as "Not recorded".
  return transferId === undefined
    ? rows
    : [...rows, ['TRANSFER RECEIPT', transferId], ['PREVIOUS DEED', previousDeedId ?? '']]
}

/** A property's deed as a page to look at, drawn anew from the record every time. */
export function deedSvg(deed: Deed, units: number = deed.purchasedQuantity): string {
  let y = 255
  const written: string[] = []
  // Reads `y` at the moment of the call, so `y` is moved on after each line.
  const write = (kind: 'label' | 'value', text: string) =>
    written.push(`<text x="94" y="${y}" class="${kind}">${escapeXml(text)}</text>`)
  for (const [label, value] of deedRows(deed, units)) {
    write('label', label)
    y += 27
    for (const line of wrapText(value)) {
      write('value', line)
      y += 28
    }
    y += 22
  }
  // Nine rows of one line end at 255 + 9 × 77 = 948; with 152 for the footer that is 1100, so the
  // minimum of 1160 holds.
  const height = Math.max(1160, y + 152)
  const frame = (inset: number, line: string) =>
    `<rect x="${inset}" y="${inset}" width="${820 - 2 * inset}" height="${height - 2 * inset}" fill="none" ${line}/>`
  // The text goes in unescaped, which suits the fixed headings below; values from the deed go
  // through `write`.
  const heading = (at: number, text: string, look: string) =>
    `<text x="410" y="${at}" text-anchor="middle" ${look}>${text}</text>`
  const house = `M654 ${height - 119}h28v25h-28zM651 ${height - 119}L668 ${height - 134}L685 ${height - 119}M663 ${height - 94}v-14h10v14`
  return `<svg xmlns="http://www.w3.org/2000/svg" width="820" height="${height}" viewBox="0 0 820 ${height}">
<style>.label{font:14px sans-serif;letter-spacing:2px;fill:#795438}.value{font:21px Georgia,serif;fill:#352315}</style>
<rect width="820" height="${height}" fill="#efe1bd"/>
${frame(24, 'stroke="#946931" stroke-width="3"')}
${frame(36, 'stroke="#ad8851"')}
<path d="M64 98h692M64 210h692" stroke="#ad8851"/>
${heading(78, 'COINRECKONER · REGISTER OF ESTATES', 'class="label"')}
${heading(151, 'Deed of Ownership', 'font-family="Georgia,serif" font-size="48" fill="#6e2922"')}
${heading(185, 'BE IT RECORDED IN THE CAMPAIGN LEDGER', 'class="label"')}
${written.join('\n')}
<circle cx="668" cy="${height - 109}" r="43" fill="#812e29"/>
<circle cx="668" cy="${height - 109}" r="33" fill="none" stroke="#d9ad67"/>
<path d="${house}" fill="none" stroke="#e7c68d" stroke-width="2"/>
<text x="94" y="${height - 102}" class="label">RECORDED · SEALED · HELD IN TRUST</text>
<text x="94" y="${height - 70}" font-family="Georgia,serif" font-size="16" fill="#795438">Ownership follows the property in your inventory.</text>
</svg>`
}

export function deedImageUrl(deed: Deed, units?: number): string {
  // Encoding keeps the `#` of a colour from ending the URL as a fragment. `encodeURIComponent`
  // throws on half a surrogate pair, which `escapeXml` has already removed.
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(deedSvg(deed, units))}`
}
