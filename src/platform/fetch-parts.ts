import { anybodysKey, keepValue, readValue } from './device-values.ts'

/** The build whose parts the browser has fetched. */
const fetchedKey = anybodysKey('coinreckon.parts.fetched.v1')

/**
 * In a home network without a certificate, and where a browser refuses, there is no worker, and the page needs a connection to
 * open. But once it is open, none of its parts does: the browser has them among the files that never change.
 */
export async function fetchParts(): Promise<void> {
  const worker = await (await fetch('/notify-sw.js')).text()
  const [, build = ''] = /^const build = (.*)$/m.exec(worker) ?? []
  const { name, files } = JSON.parse(build) as { name: string; files: string[] }
  if (readValue(fetchedKey) === name) return
  // One by one: whatever somebody opens meanwhile goes first.
  for (const file of files) if (file.startsWith('/assets/')) await (await fetch(file)).arrayBuffer()
  keepValue(fetchedKey, name)
}
