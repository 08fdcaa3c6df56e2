import { toast } from '#platform/toasts.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { appOrigins } from '#platform/app-origins.ts'
import { copyText } from '#platform/copy-text.ts'
import { isoDay } from '#platform/file-names.ts'
import { readJsonFile } from '#platform/read-json-file.ts'
import { downloadJson } from '#platform/save-file.ts'
import { defaultSeat, getSeat, setSeat } from '#storage/device/seat.ts'
import { showReportSummary } from '#storage/player-link/report-summary.ts'
import { assertOutsideRoom } from '#storage/state/room-link.ts'
import { assertDmSeat } from '../guards.ts'
import { publishTable } from '../snapshot.ts'

/** What messengers still pass on in one piece. */
const longestLink = 48_000

const load = () => import('../player-link-parts.ts')

async function readFile(file: File) {
  assertOutsideRoom()
  const parts = await load()
  return { parts, content: parts.parsePlayerFile(await readJsonFile(file, parts.notAPlayerFile)) }
}

/** What passes as files between the DM's device and a player's own. Each throws what went wrong. */
export const playerFileActions = {
  /** Makes this device a player's, with the part of a campaign that the DM gave out. */
  openCounter: async (file: File): Promise<void> => {
    const { parts, content } = await readFile(file)
    if (content.kind === 'velto-bill')
      refuse("That file is an activity report. Open it on the dungeon master's device.")
    const table = await parts.openPlayerFile(content)
    const idsOf = (records: readonly { id: string }[]) => records.map(({ id }) => id)
    const { purses, shops, exportedAt } = content
    setSeat({
      ...defaultSeat,
      role: 'player',
      purseIds: idsOf(purses),
      shopIds: idsOf(shops),
      // The DM's clock may run ahead, and what happens here before that time would never be reported.
      openedAt: Math.min(exportedAt, Date.now()),
    })
    publishTable(table)
    toast.success('Player mode enabled.')
  },

  /** Takes over what a player did; tells how many ledger lines were new. */
  takeBill: async (file: File): Promise<number> => {
    const { parts, content } = await readFile(file)
    assertDmSeat()
    if (content.kind === 'velto-table') refuse('That file is a player file, not an activity report.')
    const added = await parts.approveActivityReport(content)
    showReportSummary(content)
    publishTable(await parts.readCampaign())
    if (added === 0) toast('Activity report taken. Nothing new was purchased.')
    return added
  },

  /** Hands out what this player did, for the DM. */
  sendBill: async (): Promise<void> => {
    const { report } = await buildReport()
    must(
      await downloadJson(`coinreckon-bill-${isoDay()}.json`, report),
      'Share was dismissed. The activity report was not saved.',
    )
  },

  /** The same as a link. */
  copyBill: (): Promise<void> => copyText(reportLink()),
}

async function reportLink(): Promise<string> {
  const { parts, report } = await buildReport()
  const link = parts.playerLinkUrl('dm', await parts.encodePlayerLink(report), appOrigins.website)
  must(link.length <= longestLink, 'This activity report is too long for a link. Download it from Share.')
  return link
}

async function buildReport() {
  const seat = getSeat()
  must(seat.role === 'player', "An activity report is sent from the player's device.")
  const parts = await load()
  return { parts, report: parts.buildActivityReport(await parts.readPlayerDevice(), seat) }
}
