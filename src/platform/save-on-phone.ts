import { must } from '#model/base/refusal.ts'

/** Lets the user pick a place for a file, or share it, as the phone app does; false when they thought better of it. */
export async function saveOnPhone(name: string, file: Blob, isBinary: boolean): Promise<boolean> {
  const { SaveFile, Filesystem, Share } = globalThis.Capacitor?.Plugins ?? {}
  const filename = safeFileName(name)
  const data = isBinary ? await base64Of(file) : await file.text()
  const saved = await SaveFile?.save({ filename, data, base64: isBinary, mime: file.type })
  if (saved?.action === 'saved') return true
  if (saved?.action === 'cancelled') return false
  must(Filesystem && Share, 'This phone can’t save files. Update the app, then try again.')
  const encoding = isBinary ? {} : ({ encoding: 'utf8' } as const)
  const { uri } = await Filesystem.writeFile({ path: filename, data, directory: 'CACHE', ...encoding })
  try {
    await Share.share({ title: name, dialogTitle: name, url: uri })
    return true
  } catch (error) {
    // The phone has no other way to say so.
    if (/cancel|dismiss/i.test(error instanceof Error ? error.message : String(error))) return false
    throw error
  }
}

/** Phones keep names without blanks and signs. */
function safeFileName(name: string): string {
  const plain = name.replace(/[^\p{L}\p{M}\p{N}_.-]+/gu, '_').replace(/^_+/, '')
  // With nothing before its ending, a file would be hidden.
  return plain.replace(/^(?=\.)/, 'coinreckon') || 'coinreckon.json'
}

/** The browser does it beside the page, however large the file is. */
function base64Of(file: Blob): Promise<string> {
  return new Promise((done, fail) => {
    const reader = new FileReader()
    reader.onload = () => {
      const address = typeof reader.result === 'string' ? reader.result : ''
      done(address.slice(address.indexOf(',') + 1))
    }
    reader.onerror = () => fail(reader.error ?? new Error('The file could not be prepared.'))
    reader.readAsDataURL(file)
  })
}
