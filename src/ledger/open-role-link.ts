import { toast } from '#platform/toasts.ts'
import { must, Refusal, refuse } from '#model/base/refusal.ts'
import { defaultSeat, getSeat, setSeat } from '#storage/device/seat.ts'
import { showReportSummary } from '#storage/player-link/report-summary.ts'
import { failureText } from '#platform/failure-text.ts'
import { publishTable } from './snapshot.ts'

/** An address that was refused once is not taken up again each time the campaign shows. */
let taken: string | undefined

/** Takes in what the page's address carries: a player's report that came as a link. */
export async function openRoleLink(): Promise<void> {
  const url = new URL(window.location.href)
  const role = url.searchParams.get('as')
  if ((role !== 'dm' && role !== 'player') || url.href === taken) return
  taken = url.href
  try {
    await takeLink(role, url.hash)
    url.searchParams.delete('as')
    window.history.replaceState(window.history.state, '', url.pathname + url.search)
    toast.success('Player activity imported.')
  } catch (error) {
    toast.error(failureText(error, 'That link could not be opened.'))
  }
}

async function takeLink(role: 'dm' | 'player', hash: string): Promise<void> {
  must(
    role === 'dm',
    'Offline player links have retired. Ask the DM for the current session invitation. Existing saves are preserved.',
  )
  must(hash.startsWith('#b.'), 'That role link is incomplete. Ask the dungeon master for a new link.')
  must(getSeat().role === 'dm', 'Only the dungeon master can import an activity report.')
  const { approveActivityReport, decodePlayerLink, readCampaign } = await import('./player-link-parts.ts')
  const report = await decodePlayerLink(hash).catch((error) => {
    // A link that lost its end on the way fails in the browser's words.
    if (error instanceof Refusal) throw error
    return null
  })
  if (report?.kind !== 'velto-bill') refuse('That activity report link could not be read.')
  await approveActivityReport(report)
  showReportSummary(report)
  setSeat(defaultSeat)
  publishTable(await readCampaign())
}
