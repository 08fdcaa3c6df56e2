/*
 * Runs importFiles against the device's storage with only the PDF reader mocked, and checks the
 * outcome through the toasts and the list that useLibrary gives. The first test sends good and bad
 * files through one import; the second changes the campaign in the middle of a reading.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { toast } from '#platform/toasts.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { readPdf } from '#platform/reading/read-pdf.ts'
import { createCampaign, openCampaign } from '#storage/device/campaign-registry.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { importFiles } from './import-books.ts'
import { importJob } from './import-job.ts'
import { useLibrary } from './use-library.ts'

vi.mock('#platform/reading/read-pdf.ts', () => ({ readPdf: vi.fn() }))

beforeEach(emptyDevice)

const pages = { pageCount: 2, skippedPages: [], ocrPages: [] }
const articles = [{ title: 'Rope', text: '50 feet of it.', pageStart: 1, pageEnd: 1 }]

test('each PDF is added or refused by itself', async () => {
  const told = vi.spyOn(toast, 'error')
  const added = vi.spyOn(toast, 'success')
  // dispatchEvent gives false once a listener cancels the event, so true means that nothing would
  // hold the user on the page. The mocked reader rejects in that case: files are added only if the
  // page asks to stay while they are read.
  const isLeft = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  vi.mocked(readPdf).mockImplementation((file) =>
    isLeft() || file.name === 'locked.pdf'
      ? Promise.reject(new Error('This PDF is locked with a password.'))
      : Promise.resolve({ ...pages, title: file.name.slice(0, -4), articles }),
  )
  const { result } = renderHook(useLibrary)
  await waitFor(() => expect(result.current).toEqual([]))

  await act(() => importFiles([new File([], 'map.png')]))
  expect(told).toHaveBeenLastCalledWith('Choose a PDF.')

  // One byte over the limit of 220,000,000. The size is set by hand so that no such file has to be
  // built.
  const huge = Object.defineProperty(new File([], 'Atlas.pdf'), 'size', { value: 220_000_001 })
  // None of these files has a type, so they count as PDFs by their names alone, capitals included.
  await act(() => importFiles([huge, new File([], 'locked.pdf'), new File([], 'Goods.PDF'), new File([], 'Foes.pdf')]))
  // The first call was "Choose a PDF." from the import before.
  expect(told.mock.calls.slice(1).map(([text]) => text)).toEqual([
    'Atlas.pdf is too large to read in the browser.',
    'This PDF is locked with a password.',
  ])
  expect(added).toHaveBeenLastCalledWith('2 PDFs added.', {
    description: 'Not added: Atlas.pdf, locked.pdf',
    duration: Infinity,
  })
  await waitFor(() => expect(result.current?.map(({ title }) => title).toSorted()).toEqual(['Foes', 'Goods']))
  expect(importJob.read()).toBeNull()
  expect(isLeft()).toBe(true)

  await act(() => importFiles([new File([], 'Foes.pdf')]))
  expect(told.mock.lastCall?.[0]).toBe('This PDF is among your books already, as “Foes”.')
  expect(result.current).toHaveLength(2)
})

test('a book belongs to the campaign in which its reading was begun', async () => {
  sessionStorage.setItem('coinreckon.verified-account', 'u1')
  localStorage.setItem('velto.owner.main', 'u1')
  const { result } = renderHook(useLibrary)
  await waitFor(() => expect(result.current).toEqual([]))
  vi.mocked(readPdf).mockImplementation(async () => {
    // The campaign changes while the reader is still at work, after importFiles has noted where
    // the book belongs.
    await act(async () => createCampaign('Another'))
    return { ...pages, title: 'Foes', articles }
  })
  await act(() => importFiles([new File([], 'Foes.pdf')]))
  // The new campaign stays empty; the book shows up only once "main" is open again.
  await waitFor(() => expect(result.current).toEqual([]))
  await act(async () => openCampaign('main'))
  await waitFor(() => expect(result.current).toMatchObject([{ title: 'Foes', articleCount: 1 }]))
})
