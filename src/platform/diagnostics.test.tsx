/*
 * Catches each report at `URL.createObjectURL` and reads back its JSON, to see what a download
 * holds.
 */
import { expect, test, vi } from 'vitest'
import { downloadDiagnostics } from './diagnostics.ts'

test('a report has the errors of this device with the user’s words, and no address that could let somebody in', async () => {
  const files: Blob[] = []
  vi.spyOn(URL, 'createObjectURL').mockImplementation((file) => `blob:${files.push(file as Blob)}`)
  const old = { id: '1', message: 'Broke', href: 'https://play.example/share?join=SECRET#x' }
  // Stored directly, because `recordClientError` would already have cut the address.
  localStorage.setItem('velto.reports.v1', JSON.stringify([old]))
  // Blanks trim to nothing, so this adds no note; the next call puts one before the old error.
  await downloadDiagnostics('  ')
  await downloadDiagnostics(' It broke while I bought rope. ')
  const reports = []
  for (const file of files) reports.push(JSON.parse(await file.text()).reports)
  expect(reports).toMatchObject([
    [{ message: 'Broke', href: 'https://play.example/share' }],
    [{ message: 'It broke while I bought rope.', source: 'note' }, { message: 'Broke' }],
  ])
})
