/*
 * Shows one faction as an open record, with its head, messages, requests, standings and favors,
 * and swaps the body for the editor while editing. Tier, renown and prices arrive worked out in
 * the view; only the characters are read here. FactionRecord owns the state that its parts share:
 * whether the renown form is open, and what the last save told. Revealing, hiding and deleting are
 * commands tied to the faction's revision, and their outcome is shown between head and body,
 * except for a deletion, which is told to the parent.
 */
import { type ReactNode, useState } from 'react'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import { countOf } from '#model/base/text.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import { factionStanding } from '#model/rules/factions/party-standing.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Person } from '#ui/icons/person.tsx'
import { RecordHead } from '#ui/lists/list-with-record.tsx'
import { ActionMenu, MenuItem } from '#ui/menus/action-menu.tsx'
import { ShopPrices } from './faction-board.tsx'
import { FactionEditor } from './faction-editor.tsx'
import { DmFavorMarket } from './favors/dm-favor-market.tsx'
import { FavorRequests } from './favors/favor-requests.tsx'
import { RenownChangeForm } from './renown-change-form.tsx'
import { LadderEnds, RenownMeter } from './renown-meter.tsx'
import { type FactionView, useFactionData } from './use-faction-data.ts'
import { useFormToggle } from '../use-form-toggle.ts'

interface FactionRecordProps {
  view: FactionView
  onClose: () => void
  /** The record goes with its faction, and takes its own messages with it. */
  onGone: (told: ToldOutcome) => void
  /** What there is to tell of it. */
  children: ReactNode
}

/** All that the DM knows of a faction, and can do about it. */
export function FactionRecord({ view, onClose, onGone, children }: FactionRecordProps) {
  const { faction, tier, renown, prices } = view
  // The default for hidden makes a faction without that field visible, and keeps !hidden a plain
  // true or false for the command.
  const { id: factionId, name, description, note, revision, hidden = false, tiers } = faction
  // The opener is the Edit button. It is there in both states, which is why focus can go to it
  // after a reveal.
  const { isOpen: isEditing, toggle, close, opener, setDirty } = useFormToggle('faction')
  // Kept here and not in Standing, because the favor requests need it as well: they are in hand
  // only while the renown form is closed. It also outlasts the editor, which takes Standing off
  // the screen, so the form is open again afterwards.
  const [isChanging, setChanging] = useState(false)
  // What the editor told on saving. The editor is gone by then, so the message has to live here.
  // While it is set, the children aren't shown.
  const [saved, setSaved] = useState<ToldOutcome>()
  const inputs = [factionId, revision].join('|')
  const visibility = useLocationCommand(inputs)
  const removal = useLocationCommand(inputs)
  // One lock for both commands, as both send the same revision. It disables the reveal button.
  const isBusy = visibility.isBusy || removal.isBusy
  // Another device may have taken it back since.
  const shownNotice = visibility.notice === visibilityNotice(!hidden) ? '' : visibility.notice
  // Serves both the reveal button and the menu entry, of which only one is shown at a time. It
  // sends the opposite of the present state: a visible faction sends hidden: true and tells
  // "Hidden from players."
  const show = () =>
    visibility.send(
      { kind: 'faction-visibility', factionId, revision, hidden: !hidden },
      visibilityNotice(!hidden),
      // The button that was pressed is gone.
      () => opener.current?.focus(),
    )
  // Marks the faction as deleted. The outcome goes to onGone, as this record can't show it once
  // the faction has left.
  const remove = () =>
    removal.send(
      { kind: 'faction-delete', factionId, revision, deleted: true },
      'Faction deleted. Its history and standing are kept under Deleted factions.',
      onGone,
    )
  return (
    <>
      <RecordHead
        title={name}
        badge={<Badge tone={hidden ? 'neutral' : 'strong'}>{hidden ? 'Hidden from players' : 'Visible'}</Badge>}
        onClose={onClose}
        actions={
          <>
            {hidden && (
              <Button variant="secondary" disabled={isBusy} onClick={() => void show()}>
                Reveal to players
              </Button>
            )}
            <Button
              ref={opener}
              variant={isEditing ? 'ghost' : 'secondary'}
              aria-label={`${isEditing ? 'Close edit' : 'Edit'}: ${name}`}
              aria-pressed={isEditing}
              onClick={() => {
                // Clears the message of an earlier save, which would otherwise still stand above
                // the form that opens now.
                setSaved(undefined)
                void toggle()
              }}
            >
              {isEditing ? 'Close edit' : 'Edit'}
            </Button>
            <ActionMenu label={`Actions for ${name}`}>
              {!hidden && <MenuItem label="Hide from players" onSelect={() => void show()} />}
              <MenuItem label="Delete" tone="danger" onSelect={() => void remove()} />
            </ActionMenu>
          </>
        }
      >
        {!isEditing && description && <p className="whitespace-pre-line">{description}</p>}
        {!isEditing && note && <p className="small hint">DM: {note}</p>}
      </RecordHead>
      {/* “It stays hidden” isn't true any more once it was revealed. */}
      {!shownNotice && !saved && children}
      <FormMessages error={visibility.error || removal.error} notice={shownNotice || saved} />
      {isEditing ? (
        <FactionEditor
          before={faction}
          onDirty={setDirty}
          onDone={(told) => {
            // The outcome is stored as the editor closes, and shows above the body that comes
            // back. A visibility notice that still holds goes before it.
            setSaved(told)
            close()
          }}
        />
      ) : (
        <>
          <FavorRequests faction={faction} isInHand={!isChanging} />
          <div>
            <ul className="faction-standings">
              <RenownMeter tiers={tiers} score={renown} tierId={tier.id} label="Party's attitude (median)" />
            </ul>
            {prices.length > 0 ? <ShopPrices prices={prices} /> : <p className="small">Controls no shops yet.</p>}
          </div>
          <Standing faction={faction} isChanging={isChanging} onChanging={setChanging} />
          <DmFavorMarket faction={faction} />
        </>
      )}
    </>
  )
}

/**
 * The record compares a notice with this text to find out whether it still holds, so both have to
 * come from here. Say this device hid the faction and another revealed it: hidden is false, the
 * notice equals the text for !hidden, and it is blanked. Text written out by hand in the command
 * would break that.
 */
const visibilityNotice = (isHidden: boolean) => (isHidden ? 'Hidden from players.' : 'Revealed to players.')

interface StandingProps {
  faction: Faction
  /** The form for a change is open. */
  isChanging: boolean
  /**
   * Gets the wanted state, not a signal to flip it; the parent keeps it.
   */
  onChanging: (isChanging: boolean) => void
}

/** Whom the faction knows: those with the party, and others who have earned or lost something with it. */
function Standing({ faction, isChanging, onChanging }: StandingProps) {
  const { characters, party } = useFactionData()
  // Party members come first and are listed in any case; others only if the faction has an entry
  // for them. The test by includes relies on party and characters sharing the same objects, since
  // equal copies would show up in both lists.
  const away = characters.filter((purse) => !party.includes(purse) && Object.hasOwn(faction.standing, purse.id))
  const known = [...party, ...away]
  return (
    <section aria-label="Standing" className="faction-known">
      <div className="section-head">
        <h3 className="subheading">Standing</h3>
        <p className="small hint">{countOf(known.length, 'character')}</p>
        <Button
          variant={isChanging ? 'ghost' : 'secondary'}
          aria-expanded={isChanging}
          onClick={() => onChanging(!isChanging)}
        >
          {isChanging ? 'Close' : 'Change renown…'}
        </Button>
      </div>
      {/* What was typed there outlives a look without it. */}
      <div hidden={!isChanging}>
        <RenownChangeForm faction={faction} party={party} characters={characters} />
      </div>
      {known.length === 0 && <p className="small hint">No characters yet.</p>}
      <ul className="faction-standings">
        {known.map((purse) => {
          // Read for each character on every render, so a changed renown shows as soon as a new
          // faction object comes in.
          const { renown, favor } = factionStanding(faction, purse.id)
          return (
            <RenownMeter
              key={purse.id}
              tiers={faction.tiers}
              score={renown}
              label={party.includes(purse) ? purse.name : `${purse.name} (not in the party)`}
              detail={`${favor} Favor`}
              face={<Person name={purse.name} portrait={purse.portrait} />}
            />
          )
        })}
      </ul>
      {known.length > 0 && <LadderEnds tiers={faction.tiers} />}
    </section>
  )
}
