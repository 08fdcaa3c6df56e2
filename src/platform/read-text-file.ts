/**
 * The text of a file. Spreadsheets write it in UTF-8, in UTF-16 with a mark at the beginning, or in Windows’ Latin
 * letters, which are no valid UTF-8 as soon as there is an accent.
 */
export async function readTextFile(file: Blob): Promise<string> {
  const bytes = await file.arrayBuffer()
  const mark = [...new Uint8Array(bytes.slice(0, 2))].join(' ')
  const encoding = { '255 254': 'utf-16le', '254 255': 'utf-16be' }[mark] ?? 'utf-8'
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('windows-1252').decode(bytes)
  }
}
