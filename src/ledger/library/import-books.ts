/*
 * Takes the PDFs out of a list of files and puts each through the same steps: size check, reading,
 * saving, then a workspace event and a reload of the book list. They run in turn, so the one
 * importJob store can show the progress of the file at hand. An error ends only its own file, as a
 * toast and a name in the closing summary.
 */
import { countOf } from '#model/base/text.ts'
import { toast } from '#platform/toasts.ts'
import { randomId } from '#contract/cryptography.ts'
import { askingToStay } from '#platform/saves.ts'
import { must } from '#model/base/refusal.ts'
import { broadcastWorkspaceEvent } from '#storage/device/workspace-events.ts'
import { saveBook } from '#storage/db/library.ts'
import { campaignDatabaseName, getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { failureText } from '#platform/failure-text.ts'
import { importJob } from './import-job.ts'
import { reloadBooks } from './use-library.ts'

/**
 * In bytes; a file of exactly this size is still read.
 */
const largestFile = 220_000_000

/** Whoever imports books for minutes looks elsewhere meanwhile. */
const readLater = { duration: 20_000 }

/** Reads the PDFs among these files into the library, one after another. What is wrong with one doesn't stop the others. */
export async function importFiles(files: readonly File[]): Promise<void> {
  // A file's type can be empty, so the ending of its name is enough.
  const books = files.filter(({ name, type }) => type === 'application/pdf' || /\.pdf$/i.test(name))
  if (books.length === 0) {
    toast.error('Choose a PDF.')
    return
  }
  // Reading takes minutes, in which the DM may open another campaign.
  const campaign = { id: getActiveCampaignId(), database: campaignDatabaseName() }
  const refused: string[] = []
  await askingToStay(async () => {
    for (const file of books)
      try {
        await importBook(file, campaign)
      } catch (error) {
        refused.push(file.name)
        toast.error(failureText(error, 'That PDF could not be read.'), { ...readLater, description: file.name })
      }
  })
  // Reached after failures too, since the loop catches them; otherwise the last file would go on
  // showing as being read.
  importJob.write(null)
  // With four PDFs of which two were refused, this is 2. At 0 the error toasts have said it all.
  const added = books.length - refused.length
  if (added === 0) return
  const text = added === 1 ? 'PDF added.' : `${added} PDFs added.`
  if (refused.length === 0) toast.success(text)
  // Of many messages only the last few are kept.
  else toast.success(text, { duration: Infinity, description: `Not added: ${refused.join(', ')}` })
}

async function importBook(file: File, campaign: { id: string; database: string }): Promise<void> {
  const { name } = file
  must(file.size <= largestFile, `${name} is too large to read in the browser.`)
  importJob.write({ name, page: 0, total: 1, phase: 'read' })
  // Loaded only when a file has passed the size check.
  const { readPdf } = await import('#platform/reading/read-pdf.ts')
  const { title, pageCount, articles, skippedPages } = await readPdf(file, (page, total) =>
    importJob.write({ name, page, total, phase: 'read' }),
  )
  importJob.write({ name, page: pageCount, total: pageCount, phase: 'save' })
  const book = { id: randomId(), title, fileName: name, pageCount, importedAt: Date.now() }
  // Goes to the database noted at the start, whichever campaign is open by now; the event below
  // names the same campaign.
  await saveBook(book, articles, campaign.database)
  if (skippedPages.length > 0) toast.warning(unsureText(title, skippedPages.length), readLater)
  broadcastWorkspaceEvent('data', campaign.id)
  // Not awaited, so the next file doesn't wait for the list.
  void reloadBooks()
}

function unsureText(title: string, pages: number): string {
  const have = countOf(pages, 'page has', 'pages have')
  return `${title}: ${have} low-confidence OCR. Review the extracted text against the original before importing values.`
}
