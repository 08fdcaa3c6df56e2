/*
 * Shows one faction to the DM with the party's attitude, shop prices, character standings, favors
 * and actions. FactionCard reads the party's tier from the ledger and hands its id down, since
 * prices depend on it. Changes leave through commands that carry the faction's revision, or
 * through the editor that unfolds at the foot. A deletion reports to onGone, so that its message
 * can be shown outside the card.
 */
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import { factionPricePercent } from '#model/rules/factions/faction-prices.ts'
import { factionStanding, partyFactionTier } from '#model/rules/factions/party-standing.ts'
import { signedPercentText } from '#model/rules/prices/price-breakdown.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { Person } from '#ui/icons/person.tsx'
import { FactionEditor } from './faction-editor.tsx'
import { DmFavorMarket } from './favors/dm-favor-market.tsx'
import { RenownChangeForm } from './renown-change-form.tsx'
import { RenownMeter } from './renown-meter.tsx'
import { useFactionData, useFactionShops } from './use-faction-data.ts'
import { useFormToggle } from './use-form-toggle.ts'

/**
 * FactionActions takes the same props, so what is added here reaches the card's foot as well.
 */
interface FactionCardProps {
  faction: Faction
  /** The card goes with its faction, and takes its own messages with it. */
  onGone: (notice: string) => void
}

/** All that the DM knows of a faction, and can do about it. */
export function FactionCard({ faction, onGone }: FactionCardProps) {
  const { id, name, description, note, hidden, tiers } = faction
  // Can be missing. The meter then gets neither score nor tier, and the price line is left out, as
  // no price can be worked out without a tier.
  const party = useLedgerValue((table) => partyFactionTier(table, faction))
  return (
    <section className="faction" aria-labelledby={`faction-${id}`}>
      <div className="faction-head">
        <h2 id={`faction-${id}`} className="heading">
          {name}
        </h2>
        <Badge tone={hidden ? 'neutral' : 'strong'}>{hidden ? 'Hidden from players' : 'Visible'}</Badge>
      </div>
      {description && <p className="faction-words">{description}</p>}
      {note && <p className="small hint faction-words">{note}</p>}
      <div className="renown-list">
        <RenownMeter tiers={tiers} score={party?.renown} tierId={party?.tier.id} label="Party's attitude (median)" />
      </div>
      {party && <ShopPrices faction={faction} tierId={party.tier.id} />}
      <Standing faction={faction} />
      <DmFavorMarket faction={faction} />
      <FactionActions faction={faction} onGone={onGone} />
    </section>
  )
}

/**
 * Needs the id of the tier that the party is in now: one shop can have another percent in each
 * tier. A faction without shops gets a sentence instead of an empty list.
 */
function ShopPrices({ faction, tierId }: { faction: Faction; tierId: string }) {
  // Shops whose price doesn't change are listed too.
  const prices = useFactionShops(faction).map(
    (shop) => `${shop.name} ${signedPercentText(factionPricePercent(faction, shop.id, tierId))}`,
  )
  return (
    <p className="small figure">{prices.length > 0 ? `Prices: ${prices.join(' · ')}` : 'Controls no shops yet.'}</p>
  )
}

/** Whom the faction knows: those with the party, and others who have earned or lost something with it. */
function Standing({ faction }: { faction: Faction }) {
  const { characters, party } = useFactionData()
  // Compares by identity, so party has to hold the same objects as characters; a copy would list a
  // member twice under one key. With A and B in the party and standing kept for A and C, the list
  // is A, B, C, while a fourth character without an entry stays out. Object.hasOwn looks only at
  // the record's own keys, not at inherited ones.
  const away = characters.filter((purse) => !party.includes(purse) && Object.hasOwn(faction.standing, purse.id))
  const known = [...party, ...away]
  return (
    <FoldSection title="Standing" hint={`${known.length} character${known.length === 1 ? '' : 's'}`} defaultOpen>
      {known.length === 0 && <p className="small hint">No characters yet.</p>}
      <div className="renown-list">
        {known.map((purse) => {
          // Party members are listed even without an entry in the faction's standing, so the
          // numbers are asked of factionStanding and not read from the record directly.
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
      </div>
      <RenownChangeForm faction={faction} party={party} characters={characters} />
    </FoldSection>
  )
}

function FactionActions({ faction, onGone }: FactionCardProps) {
  // A faction without the hidden field counts as visible. The default also makes sure that the
  // command below gets a real true or false from !hidden.
  const { id: factionId, name, revision, hidden = false } = faction
  // The editor reports unsaved input through setDirty and ends through close, so the toggle knows
  // of both. The button ref ties it to the Edit button.
  const { isOpen, toggle, close, button, setDirty } = useFormToggle('faction')
  // Changes with each new revision, so both commands are tied to the state of the faction they
  // were pressed for.
  const inputs = [factionId, revision].join('|')
  const visibility = useLocationCommand(inputs)
  const removal = useLocationCommand(inputs)
  // Hiding and deleting are separate commands, each with its own error, but they send the same
  // revision. While either runs, both buttons are locked.
  const isBusy = visibility.isBusy || removal.isBusy
  // Sends the opposite of the present state. The message is picked by the state before the change:
  // a hidden faction sends hidden: false and tells "Revealed to players."
  const show = () =>
    visibility.send(
      { kind: 'faction-visibility', factionId, revision, hidden: !hidden },
      hidden ? 'Revealed to players.' : 'Hidden from players.',
    )
  // The message goes to onGone and not to the messages below, which show only the error of a
  // removal.
  const remove = () =>
    removal.send(
      { kind: 'faction-delete', factionId, revision, deleted: true },
      'Faction deleted. Its history and standing are kept under Deleted factions.',
      onGone,
    )
  return (
    <div className="faction-foot">
      <div className="faction-actions">
        <Button variant="secondary" disabled={isBusy} onClick={() => void show()}>
          {hidden ? 'Reveal to players' : 'Hide from players'}
        </Button>
        <Button
          ref={button}
          variant="ghost"
          aria-label={`${isOpen ? 'Close edit' : 'Edit'}: ${name}`}
          aria-pressed={isOpen}
          onClick={() => void toggle()}
        >
          {isOpen ? 'Close edit' : 'Edit'}
        </Button>
        <Button variant="ghost" aria-label={`Delete: ${name}`} disabled={isBusy} onClick={() => void remove()}>
          Delete
        </Button>
      </div>
      <FormMessages error={visibility.error || removal.error} notice={visibility.notice} />
      {isOpen && (
        <div className="faction-edit">
          <FactionEditor before={faction} onDone={close} onDirty={setDirty} />
        </div>
      )}
    </div>
  )
}
