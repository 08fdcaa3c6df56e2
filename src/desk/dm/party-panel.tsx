/*
 * Shows up to four party characters with their hit points and lets single points be changed during
 * a fight. partyCharacterIds picks and orders the ids, PartyPanel shortens the list, and each
 * CharacterReadout opens its own sheet by id. QuickHitPoints gets that open sheet whole, so its
 * buttons and the readout work on the same state.
 */
import { Minus, Plus } from 'lucide-react'
import { useEffect } from 'react'
import { toast } from '#platform/toasts.ts'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { useOpenSheet } from '#ledger/sheets/use-open-sheet.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { importedSheetOf } from '#model/rules/characters/character-sheet-view.ts'
import { isInParty } from '#model/rules/party/character-placement.ts'
import { isExchangeTreasury } from '#model/rules/party/party-funds.ts'
import { leftoverSample } from '#model/rules/party/sample-characters.ts'
import { characterSheetHref } from '#shell/links/anchors.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { HitPointMeter } from '#ui/hit-point-meter.tsx'
import { Person } from '#ui/icons/person.tsx'

const mostCharacters = 4

/** The characters who are with the party; the sample's people, whom nobody plays any more, come last. */
export function partyCharacterIds(table: CampaignTable): string[] {
  // Holds the purse objects themselves, so membership goes by identity: the sort below must see
  // the same objects that leftoverSample gave, not copies.
  const leftover = new Set(leftoverSample(table))
  // An exchange's treasury is left out even if its purse is a character in the party. The stable
  // sort keeps the table's order within both groups.
  return table.purses
    .filter((purse) => purse.kind === 'character' && isInParty(table, purse) && !isExchangeTreasury(table, purse.id))
    .toSorted((a, b) => Number(leftover.has(a)) - Number(leftover.has(b)))
    .map(({ id }) => id)
}

/** Hit points can be changed here while a fight goes on. */
export function PartyPanel({ isFighting }: { isFighting: boolean }) {
  const characters = useLedgerValue(partyCharacterIds) ?? []
  // Leftover sample characters are the first to be cut: of five characters with one leftover, the
  // other four are shown.
  const shown = characters.slice(0, mostCharacters)
  return (
    <>
      <h3 className="subheading">Party at a glance</h3>
      {shown.length > 0 ? (
        <p className="small hint">
          Showing {shown.length} of {countOf(characters.length, 'character')}
        </p>
      ) : (
        <p>No characters yet. Add your party to see their readouts.</p>
      )}
      <ul className="glance">
        {shown.map((id) => (
          <CharacterReadout key={id} purseId={id} isFighting={isFighting} />
        ))}
      </ul>
      <ArrowLink href="/party">View all characters</ArrowLink>
    </>
  )
}

function CharacterReadout({ purseId, isFighting }: { purseId: string; isFighting: boolean }) {
  const open = useOpenSheet(purseId)
  const imported = useLedgerValue((table) => importedSheetOf(table, purseId)?.hitPoints)
  // Nothing is drawn without an open sheet; both hooks have to run before this return.
  if (!open) return null
  const { name, portrait, hp, maxHp, tempHp, ac } = open.sheet
  // With a maximum, 12 of 30 gives "12/30 HP". Without one, the imported hit points follow "HP",
  // or a dash if there are none.
  const hitPoints = maxHp > 0 ? `${hp}/${maxHp} HP` : `HP ${imported || '—'}`
  // Without a maximum there is no limit to heal up to, so the buttons stay away even in a fight.
  const canChange = isFighting && maxHp > 0
  // Values of 0 turn into false and drop out: tempHp 5 and ac 16 give "+5 temp · AC 16", tempHp 0
  // gives "AC 16" without a stray dot.
  const more = [tempHp > 0 && `+${tempHp} temp`, ac > 0 && `AC ${ac}`].filter(Boolean)
  return (
    <li className={canChange ? 'has-quick-points' : undefined}>
      <Person name={name} portrait={portrait} />
      <AppLink href={characterSheetHref(purseId)}>
        <span className="name">{name}</span>
        {maxHp > 0 && <HitPointMeter hp={hp} max={maxHp} />}
        <span className="glance-points small hint figure">
          <span>{hitPoints}</span>
          {more.length > 0 && (
            <>
              <span className="glance-dot"> · </span>
              <span>{more.join(' · ')}</span>
            </>
          )}
        </span>
      </AppLink>
      {canChange && <QuickHitPoints {...open} />}
    </li>
  )
}

/** The sheet's own buttons for a single hit point. */
function QuickHitPoints({ sheet, isEditable, error, changeHitPoints, discard }: OpenSheet) {
  const { name, hp, maxHp, tempHp } = sheet
  // Follows error, so a standing error is not told again on each render; that also needs discard
  // to keep its identity between renders.
  useEffect(() => {
    if (!error) return
    toast.error(error)
    // What was refused must not look as if it held.
    discard()
  }, [error, discard])
  // On a read-only sheet a press changes nothing and tells why.
  const change = (by: 1 | -1) =>
    isEditable ? changeHitPoints(by) : toast.error(`${name}'s sheet is read-only for you.`)
  // Damage is possible until hp and tempHp are both used up: at hp 0 with tempHp 3 a point can
  // still be taken. Healing ends at maxHp.
  return (
    <span className="quick-points" role="group" aria-label={`${name} hit points`}>
      <IconButton label={`${name}: 1 damage`} disabled={hp + tempHp <= 0} onClick={() => change(-1)}>
        <Minus className="ico" aria-hidden />
      </IconButton>
      <IconButton label={`${name}: heal 1`} disabled={hp >= maxHp} onClick={() => change(1)}>
        <Plus className="ico" aria-hidden />
      </IconButton>
    </span>
  )
}
