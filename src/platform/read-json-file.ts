import { refuse } from '#model/base/refusal.ts'

/** What a file or a text holds. A damaged one is refused in the user's words, not in the browser's. */
export async function readJsonFile(file: Blob, otherwise: string): Promise<unknown> {
  const text = await file.text()
  try {
    return JSON.parse(text)
  } catch {
    refuse(otherwise)
  }
}
