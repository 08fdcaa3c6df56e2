/*
 * Shows the DM of a new campaign which preparations are done and where to go for the others. The
 * steps are worked out afresh from the ledger and the room's state, so no progress is stored:
 * deleting the last map opens its step again. The one thing kept on the device is that the list
 * was hidden, under a key of its own for each scope. The list goes away when it is hidden, when
 * all its steps are done, or once a session has ended.
 */
import { Check, X } from 'lucide-react'
import { useState } from 'react'
import { useLedgerState, useLedgerValue } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { isSampleCharacter } from '#model/rules/party/sample-characters.ts'
import { keepValue, ownersKey, readValue } from '#platform/device-values.ts'
import { purseAnchorId } from '#shell/links/anchors.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { sampleShopNotes } from '#storage/rules/sample-campaign.ts'
import type { RoomState } from '#storage/state/room-state.ts'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'

/**
 * The hint, action and href are used while the step is open; a finished one shows its label and a
 * check mark.
 */
interface SetupStep {
  id: string
  label: string
  hint: string
  action: string
  href: string
  done: boolean
}

/** What a campaign needs before its first evening. */
function setupChecklistItems(
  { purses, shops, journal }: Pick<CampaignTable, 'purses' | 'shops' | 'journal'>,
  { joined, lastSync, seats }: Pick<RoomState, 'joined' | 'lastSync' | 'seats'>,
): SetupStep[] {
  // The order here is the order on screen. The sample characters and the sample shop don't count
  // as done, so a campaign that has nothing else still asks for a party and a shop. In a room
  // whose lastSync is 0 the players' step counts as done, because its hint would claim that nobody
  // has joined before the seats are known.
  return [
    {
      id: 'party',
      label: 'Add your party',
      hint: 'One character per player, with their coins.',
      action: 'Add characters',
      href: `/party#${purseAnchorId('new')}`,
      done: purses.some((purse) => purse.kind === 'character' && !isSampleCharacter(purse)),
    },
    {
      id: 'place',
      label: 'Add a first place',
      hint: 'A town or region where the party starts.',
      action: 'Add a place',
      href: '/market#market-locations',
      done: readMarket(journal.market).locations.length > 0,
    },
    {
      id: 'shop',
      label: 'Open a shop',
      hint: 'Something the party can buy from.',
      action: 'Add a shop',
      href: '/market',
      done: shops.some(({ notes }) => notes !== sampleShopNotes),
    },
    {
      id: 'map',
      label: 'Import a map',
      hint: 'Any image works; add a grid later.',
      action: 'Import a map',
      href: '/maps',
      done: (journal.world?.maps.length ?? 0) > 0,
    },
    {
      id: 'players',
      label: 'Invite your players',
      hint: joined ? 'Nobody has joined yet. Share the link of your room.' : 'Host an online room and share its link.',
      action: joined ? 'Open your room' : 'Host a room',
      href: '/share?tab=room',
      done: joined && (lastSync === 0 || seats.some(({ role }) => role === 'player')),
    },
  ]
}

/** Leads through a new campaign, until an evening was played or nothing is left to do. */
export function SetupChecklist({ scope }: { scope: string }) {
  const key = ownersKey`coinreckon.desk.setup-dismissed.v1.${scope}`
  const { ready } = useLedgerState()
  const room = useRoomState()
  // The stored value is read on mount only, so a different scope needs a new mount for its own
  // answer to count.
  const [isHidden, setHidden] = useState(() => readValue(key) === '1')
  const keepFocus = useKeptFocus(!isHidden)
  // A session with an endedAt gives an empty list. As every() is true for an empty list, the check
  // below then hides the checklist, just as if all steps were done.
  const steps = useLedgerValue((table) =>
    table.journal.sessions.some(({ endedAt }) => endedAt !== undefined) ? [] : setupChecklistItems(table, room),
  )
  // The sample shop is recognised by its notes alone: once the DM edits them, it counts as a shop
  // of their own and this turns false.
  const hasSample = useLedgerValue(({ shops }) => shops.some(({ notes }) => notes === sampleShopNotes))
  const hasSampleParty = useLedgerValue(({ purses }) => purses.some(isSampleCharacter))
  // This return has to stay below all the hooks, since React needs them in the same order at each
  // render.
  if (!ready || isHidden || !steps || steps.every(({ done }) => done)) return null
  const hide = () => {
    // This comes before setHidden, while the pressed button is still on the page: hiding removes
    // the section with the button in it.
    keepFocus()
    // The initial state above compares with exactly this "1".
    keepValue(key, '1')
    setHidden(true)
  }
  return (
    <section className="sheet setup" data-tone="paper" aria-labelledby="setup-title">
      <div className="setup-head">
        <h2 id="setup-title" className="subheading">
          Set up your campaign
        </h2>
        <p className="small hint">
          {steps.filter(({ done }) => done).length} of {steps.length} done
        </p>
        <IconButton label="Hide the setup checklist" onClick={hide}>
          <X className="ico" aria-hidden />
        </IconButton>
      </div>
      {hasSample && (
        <p className="small my-3">
          This campaign has a sample {hasSampleParty ? 'party and shop' : 'shop'} to try things out with. Change or
          delete what you don’t need.
        </p>
      )}
      <ol>
        {steps.map(({ id, label, hint, action, href, done }) => (
          <li key={id} className={done ? 'is-done' : undefined}>
            <span className="setup-mark">{done && <Check className="ico" aria-hidden />}</span>
            <span className="name">
              {label}
              {done && <span className="read-aloud"> (done)</span>}
            </span>
            {!done && (
              <>
                <ArrowLink href={href}>{action}</ArrowLink>
                <span className="small hint">{hint}</span>
              </>
            )}
          </li>
        ))}
      </ol>
      {/* In a room, the campaign is wherever its DM signs in. */}
      {!room.joined && (
        <p className="small mt-3">
          Until you host a room, what you change stays on this device. To play it elsewhere, or again with another
          group: <ArrowLink href="/account#account-backups">Save a copy to your account</ArrowLink>
        </p>
      )}
    </section>
  )
}
