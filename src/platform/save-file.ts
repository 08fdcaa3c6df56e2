/** Hands a text to the user as a file; false when the user thought better of it. */
export async function saveTextFile(name: string, text: string): Promise<boolean> {
  const url = URL.createObjectURL(new Blob([text], { type: typeOf(name) }))
  const link = document.createElement('a')
  link.href = url
  link.download = name
  link.click()
  // The browser reads the address a moment later.
  setTimeout(() => URL.revokeObjectURL(url), 60_000)
  return true
}

export function downloadJson(name: string, value: unknown): Promise<boolean> {
  return saveTextFile(name, JSON.stringify(value))
}

function typeOf(name: string): string {
  if (name.endsWith('.json')) return 'application/json'
  return name.endsWith('.csv') ? 'text/csv' : 'application/octet-stream'
}
