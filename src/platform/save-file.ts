import { must } from '#model/base/refusal.ts'
import { jsonBlob } from './json-blob.ts'
import { filePlugins, isPhoneApp } from './phone-bridge.ts'

/** Hands a text to the user as a file; false when the user thought better of it. */
export async function saveTextFile(name: string, text: string | Blob): Promise<boolean> {
  return saveFile(name, new Blob([text], { type: typeOf(name) }))
}

/** The same for a file whose bytes come as characters, one for each. */
export async function saveBinaryFile(name: string, bytes: string): Promise<boolean> {
  const data = new Uint8Array(bytes.length)
  for (let at = 0; at < bytes.length; at++) data[at] = bytes.charCodeAt(at)
  return saveFile(name, new Blob([data], { type: typeOf(name) }), true)
}

export async function downloadJson(name: string, value: unknown): Promise<boolean> {
  return saveFile(name, await jsonBlob(value))
}

async function saveFile(name: string, file: Blob, isBinary = false): Promise<boolean> {
  if (isPhoneApp()) return saveOnPhone(name, isBinary ? await base64Of(file) : await file.text(), isBinary)
  const url = URL.createObjectURL(file)
  const link = document.createElement('a')
  link.href = url
  link.download = name
  link.click()
  // The browser reads the address a moment later.
  setTimeout(() => URL.revokeObjectURL(url), 60_000)
  return true
}

async function saveOnPhone(name: string, data: string, isBinary: boolean): Promise<boolean> {
  const { SaveFile, Filesystem, Share } = filePlugins()
  const filename = safeFileName(name)
  const saved = await SaveFile?.save({ filename, data, base64: isBinary, mime: typeOf(name) })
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

/** Phones keep plain names only. */
function safeFileName(name: string): string {
  const plain = name.replace(/[^\w.-]+/g, '_').replace(/^_+/, '')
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

function typeOf(name: string): string {
  if (name.endsWith('.json')) return 'application/json'
  if (name.endsWith('.pdf')) return 'application/pdf'
  return name.endsWith('.csv') ? 'text/csv' : 'application/octet-stream'
}
