import { jsonBlob } from './json-blob.ts'
import { isPhoneApp } from './phone-bridge.ts'

/*
 * Whatever goes out comes in again, and whole: `app/ways-out.test.ts` asks for a row of each file that is written here.
 */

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
  if (isPhoneApp()) return (await import('./save-on-phone.ts')).saveOnPhone(name, file, isBinary)
  const url = URL.createObjectURL(file)
  const link = document.createElement('a')
  link.href = url
  link.download = name
  link.click()
  // The browser reads the address a moment later.
  setTimeout(() => URL.revokeObjectURL(url), 60_000)
  return true
}

function typeOf(name: string): string {
  if (name.endsWith('.json')) return 'application/json'
  if (name.endsWith('.pdf')) return 'application/pdf'
  return name.endsWith('.csv') ? 'text/csv' : 'application/octet-stream'
}
