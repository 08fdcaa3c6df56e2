/*
 * Walks through the library as a DM would: searching, reading, sharing, saving, renaming, and
 * losing a book to another window. A small router draws the real pages over real storage, holding
 * one book of three entries whose words are chosen so that titles and texts match differently. The
 * tests look at what stands on the screen, and at the address or the stored book where that
 * matters.
 */
import {
  createMemoryHistory,
  createRootRoute,
  createRoute,
  createRouter,
  RouterProvider,
  useLocation,
} from '@tanstack/react-router'
import { render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { toast } from '#platform/toasts.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { unhurried } from '#platform/testing/unhurried.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { PaneSideContext } from '#shell/panes/pane-side.ts'
import { getBook, listBookArticles, removeBook, saveBook } from '#storage/db/library.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ThemedPromptHost } from '#ui/dialogs/themed-prompt-host.tsx'
import { LibraryPage } from '../hub/library-page.tsx'
import { BookPage } from './book-page.tsx'
import { BooksPage } from './books-page.tsx'
import { ReadArticlePage } from './read-article-page.tsx'

// Stands before the seeding below, which needs a device that is already empty.
beforeEach(emptyDevice)
beforeEach(async () => {
  await ensureDeviceCampaignReady()
  // An entry ends on the page it starts on unless told otherwise, so only Rope covers two pages, 2
  // to 3.
  const entry = (title: string, pageStart: number, text: string, pageEnd = pageStart) => ({
    title,
    text,
    pageStart,
    pageEnd,
  })
  await saveBook({ id: 'tolls', title: 'Tolls', fileName: 'tolls.pdf', pageCount: 9, importedAt: 1 }, [
    entry('Fords', 1, 'Never cross at night.'),
    entry('Rope', 2, 'It is sold\nby the mile.\n\nWet rope parts.\n\n\nBuy two.', 3),
    entry('The wet road', 4, 'No rope helps here.'),
  ])
})

function open(address: string) {
  // The pages read the seat and the campaign from what is followed here, so it starts before they
  // are drawn and stops with the test.
  onTestFinished(followCampaign())
  const rootRoute = createRootRoute({
    component: function Page() {
      const { pathname, search } = useLocation()
      // "/read/x" splits into an empty piece, "read" and "x". The first is skipped, and "/books"
      // leaves the id empty.
      const [, place, id = ''] = pathname.split('/')
      return (
        // Without the frame around it.
        <PaneSideContext value="secondary">
          {place === 'books' && <BooksPage q={(search as { q?: string }).q ?? ''} />}
          {place === 'book' && <BookPage bookId={id} />}
          {place === 'library' && <LibraryPage record={undefined} />}
          {place === 'read' && <ReadArticlePage articleId={id} />}
          <ThemedPromptHost />
        </PaneSideContext>
      )
    },
  })
  // These routes draw nothing themselves; they only make the addresses known to the router, while
  // the root picks the page from the path.
  const paths = ['/library', '/books', '/book/$id', '/read/$id'].map((path) =>
    createRoute({ getParentRoute: () => rootRoute, path }),
  )
  const history = createMemoryHistory({ initialEntries: [address] })
  const router = createRouter({ routeTree: rootRoute.addChildren(paths), history })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  return router
}

/**
 * A name given as plain text has to match in full, so "Save" does not find a button that already
 * says "Saved".
 */
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
/**
 * Entries are saved without an id, so a test finds one by its title; an unknown title gives an
 * empty id.
 */
const idOf = async (wanted: string) => (await listBookArticles('tolls')).find(({ title }) => title === wanted)?.id ?? ''

test('the library’s large search looks into books, too, and minds no blank', async () => {
  open('/library')
  // By text: of so large a page, roles take minutes to work out.
  const textUnder = async (heading: string) => (await screen.findByText(heading)).closest('section')?.textContent
  // The blank at the end is part of the test: "rope " must still find what "rope" finds.
  await userEvent.type(await screen.findByLabelText(/^Search library/), 'rope ')
  await screen.findByText(/^It is sold/)
  // Rope has the word in its title and comes first; The wet road has it only in its text.
  expect(await textUnder('In your books')).toMatch(/^In your booksRope.*The wet road/)
  expect(await textUnder('Catalog references')).toContain('Hempen rope')
})

test('what is found follows every letter, the address every pause', async () => {
  const router = open('/books')
  await screen.findByRole('link', { name: /Tolls/ })
  // The blank in front is dropped, so the query is "wet" here and in the address below.
  await userEvent.type(await screen.findByRole('searchbox', { name: 'Search entries' }), ' wet')
  const found = await screen.findByRole('list', { name: 'Found entries' })
  // The wet road is listed first for its title, though it stands after Rope in the book. Rope
  // matches by its text alone and so shows that text, with line breaks turned into blanks.
  expect(
    within(found)
      .getAllByRole('link')
      .map(({ textContent }) => textContent),
  ).toEqual(['The wet roadTolls · Page 4', 'RopeTolls · Pages 2–3It is sold by the mile. Wet rope parts. Buy two.'])
  // The results are already on the screen while the address has not moved; it follows only after a
  // pause.
  expect(router.latestLocation.href).toBe('/books')
  await waitFor(() => expect(router.latestLocation.href).toBe('/books?q=wet'))
  // Makes the query "wetter", which no entry contains.
  await userEvent.keyboard('ter')
  await screen.findByText('Nothing matched.')
})

test('an entry is read on from the one before, shared and taken back', async () => {
  open(`/read/${await idOf('Fords')}`)
  await userEvent.click(await screen.findByRole('link', { name: /Next/ }))
  await screen.findByRole('heading', { name: 'Rope' })
  // Blank lines part the paragraphs, and several in a row add no empty one. A single line break
  // stays inside its paragraph.
  expect(screen.getAllByRole('paragraph').map(({ textContent }) => textContent)).toEqual([
    'It is sold\nby the mile.',
    'Wet rope parts.',
    'Buy two.',
  ])
  // Its second page may be for the DM alone.
  await press('Share with players')
  await screen.findByText(/^Players can read it to its end: pages 2–3\./)
  await unhurried()
  await press('Cancel')
  await unhurried()
  // Cancelling shared nothing, so the button still carries its first name and can be pressed
  // again.
  await press('Share with players')
  await unhurried()
  await press('Share all of it')
  await unhurried()
  // Once shared, the same button is called Handout, and pressing it takes the entry back.
  await press('Handout')
  await screen.findByRole('button', { name: 'Share with players', pressed: false })
})

test('an entry that could not be saved isn’t marked as saved', async () => {
  const told = vi.spyOn(toast, 'error')
  open(`/read/${await idOf('Rope')}`)
  await press('Save')
  await unhurried()
  await press('Saved')
  await screen.findByRole('button', { name: 'Save' })
  // Saving and taking back both went through, so the one message expected further down can only
  // come from the third press.
  expect(told).not.toHaveBeenCalled()
  // Removed beneath the open page, which still shows the entry and its button; saving must now
  // fail.
  await removeBook('tolls')
  await unhurried()
  await press('Save')
  await waitFor(() => expect(told).toHaveBeenCalledWith('That entry is gone.'))
  // After the failure the button has to stand unpressed again, not stay as if the entry were
  // saved.
  await screen.findByRole('button', { name: 'Save', pressed: false })
})

test('a book keeps its title until another one is written', async () => {
  open('/book/tolls')
  const title = await screen.findByRole<HTMLTextAreaElement>('textbox', { name: 'Book title' })
  await userEvent.clear(title)
  // Only a blank is left when Enter leaves the field. Trimmed, that is no title, so the old one
  // returns.
  await userEvent.type(title, ' {Enter}')
  expect(title.value).toBe('Tolls')
  // Typed behind the returned "Tolls"; the blank at the end is trimmed before the title is stored.
  await userEvent.type(title, ' of the Ash {Enter}')
  await screen.findByRole('heading', { name: 'Tolls of the Ash' })
  expect(await getBook('tolls')).toMatchObject({ title: 'Tolls of the Ash' })

  // Neither the blanks around the word nor its capitals matter: it is found in "Never cross at
  // night."
  await userEvent.type(screen.getByRole('searchbox', { name: 'Filter entries' }), ' NIGHT ')
  expect(screen.getAllByRole('listitem').map(({ textContent }) => textContent)).toEqual(['FordsPage 1'])
})

test('a book that another window removed is gone from its page', async () => {
  open('/book/tolls')
  await screen.findByRole('link', { name: /Fords/ })
  await removeBook('tolls')
  // A channel doesn't hear its own messages, so a second one of the same name plays the other
  // window.
  const otherWindow = new BroadcastChannel('coinreckon.workspace.v1')
  onTestFinished(() => otherWindow.close())
  // Tells this window that stored data changed, upon which the list of books loses the entry and
  // the open page gives way to the notice.
  otherWindow.postMessage({ kind: 'data', campaignId: getActiveCampaignId() })
  await screen.findByText('That book is not in this library.')
})
