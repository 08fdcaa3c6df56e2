/*
 * Lets the DM edit one ship's settings and turns the draft into a `ship-configure` command.
 * `useVesselDraft` holds the draft; the fields write into it through `changeStats`, `change` or
 * `edit.field`. Three lists are edited as JSON text beside those fields, and `edit.read()` joins
 * both when the command is built. Without `before`, the same form makes a ship of a property from
 * default values, unless the market has no location yet: then `PortsToCome` stands in its place.
 */
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { Vessel } from '#model/records/fleet/vessel.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { PropertyCommandForm } from '../../operations/property-command-form.tsx'
import { SmallFold } from '../../operations/small-fold.tsx'
import { PortsToCome } from '../ports-to-come.tsx'
import { listNames, useVesselDraft, type WrittenList } from './use-vessel-draft.ts'
import './yard.css'

/**
 * Each key is a text in `stats`, paired with its label. `as const` keeps the keys literal, so
 * `stats[field]` stays typed and a key that the stats lack doesn't compile.
 */
const names = [
  ['vesselType', 'Vessel type'],
  ['size', 'Size'],
  ['dimensions', 'Dimensions'],
] as const

/**
 * Shared upper limit for length, speed and the HP repaired per worker day. Cargo has a larger
 * limit of its own.
 */
const mostCounted = 1_000_000_000

// Upgrades add any part of a mile or a pound, and what is stored must not keep the form from being saved.
const figures = [
  { field: 'lengthFeet', label: 'Length (ft)', min: 1, max: mostCounted },
  { field: 'str', label: 'STR', max: 30 },
  { field: 'dex', label: 'DEX', max: 30 },
  { field: 'con', label: 'CON', max: 30 },
  { field: 'speedFeet', label: 'Speed (ft)', max: mostCounted },
  { field: 'milesPerDay', label: 'Travel pace (miles/day)', max: 10_000, step: 'any' },
  { field: 'minimumCrew', label: 'Minimum crew', max: 1000 },
  { field: 'passengers', label: 'Character capacity', max: 10_000 },
  { field: 'cargoWeight', label: 'Cargo capacity (lb)', max: 1_000_000_000_000, step: 'any' },
] as const

/**
 * These keys lie on the draft itself and not in `stats`, so their fields use `edit.field` and not
 * `changeStats`. Amounts are copper: 120 in the first one means 1 gp, 2 sp for each day of
 * sailing.
 */
const costs = [
  ['sailingCopper', 'Daily sailing maintenance/provisions (cp)'],
  ['dockedCopper', 'Daily docked maintenance (cp)'],
  ['storedCopper', 'Daily stored maintenance (cp)'],
  ['repairCopperPerHp', 'Full contractor repair cost per HP (cp)'],
] as const

interface ShipSettingsFormProps {
  /**
   * Only its id is used here: it keys the draft and becomes the `propertyId` of a new ship.
   */
  holding: Holding
  /** Absent while the property is no ship. */
  before?: Vessel | undefined
}

/** The DM says what a ship is like, or makes a ship of a property. */
export function ShipSettingsForm({ holding, before }: ShipSettingsFormProps) {
  const edit = useVesselDraft(before, holding.id)
  const { draft, change, changeStats } = edit
  const { stats } = draft
  // Asked before the early return below, because hooks have to run in the same order on every
  // render. A property that already is a ship keeps its form even if the market has no locations.
  const lacksPorts = useLedgerValue(({ journal }) => readMarket(journal.market).locations.length === 0)
  // Nothing of it could be saved, and the way to a port would throw it away.
  if (lacksPorts && !before) return <PortsToCome />
  // `edit.before` is the ship that the draft is based on, or null for a new one. The HP fields
  // show only for a ship that exists. Each replaces one part by its id and leaves the others as
  // they are: typing 135 for a hull of 200 changes the hull alone, so damage to the helm in the
  // meantime can still be merged in.
  return (
    <div className="work-wide yard-terms">
      <PropertyCommandForm
        title="Review ship settings"
        look="columns"
        edit={edit}
        command={() => ({ kind: 'ship-configure', before: edit.before, vessel: edit.read() })}
      >
        <p className="small hint work-wide">
          These editable starting values are examples. Review your campaign’s vehicle rules and prices before use. Set
          the property’s location first.
        </p>
        {names.map(([field, label]) => (
          <TextField
            key={field}
            label={label}
            required
            maxLength={160}
            value={stats[field]}
            onChange={(text) => changeStats({ [field]: text })}
          />
        ))}
        <div className="work-wide yard-figures">
          {figures.map(({ field, ...limits }) => (
            <NumberField
              key={field}
              {...limits}
              value={stats[field]}
              onChange={(figure) => changeStats({ [field]: figure })}
            />
          ))}
          {/* What was mended at sea, and damage that was recorded by mistake. */}
          {before &&
            stats.components.map(({ id, name, hp: hitPoints, maxHp }) => (
              <NumberField
                key={id}
                label={`${name} HP (of ${maxHp})`}
                max={maxHp}
                value={hitPoints}
                onChange={(hp) =>
                  changeStats({ components: stats.components.map((part) => (part.id === id ? { ...part, hp } : part)) })
                }
              />
            ))}
        </div>
        {costs.map(([field, label]) => (
          <CoinAmountField key={field} label={label} {...edit.field(field)} />
        ))}
        <NumberField
          label="HP repaired per full worker day"
          min={1}
          max={mostCounted}
          {...edit.field('repairHpPerDay')}
        />
        <div className="work-wide yard-texts">
          <LongText label="Defenses" max={2000} value={stats.defenses} set={(defenses) => changeStats({ defenses })} />
          <LongText label="Ship actions" max={4000} value={stats.actions} set={(actions) => changeStats({ actions })} />
          <LongText
            label="Private DM ship notes"
            max={4000}
            value={draft.dmNotes}
            set={(dmNotes) => change({ dmNotes })}
          />
        </div>
        <ShipLists edit={edit} />
      </PropertyCommandForm>
    </div>
  )
}

interface LongTextProps {
  label: string
  /**
   * Characters, passed on as `maxLength`.
   */
  max: number
  value: string
  /**
   * Gets the whole new text, not just what was added.
   */
  set: (text: string) => void
}

/**
 * Gives the long texts of the form the same three rows, so that they differ only in label, limit
 * and the part of the draft they write to.
 */
function LongText({ label, max, value, set }: LongTextProps) {
  return <LongTextField label={label} rows={3} maxLength={max} value={value} onChange={set} />
}

/** What only some DMs change, and none has to before a ship can sail. */
function ShipLists({ edit }: { edit: ReturnType<typeof useVesselDraft> }) {
  // The keys of `listNames` decide which boxes show and in which order. `Object.entries` widens
  // them to plain strings, hence the casts to `WrittenList`. A box shows what the DM wrote, even
  // if it doesn't parse, and otherwise the current list. Discarding drops the text of all three
  // boxes at once and leaves the other fields of the form alone.
  return (
    <div className="work-wide">
      <SmallFold title="Advanced components, upgrades and repair materials">
        <div className="grid gap-2">
          <p className="small hint">
            The ship’s parts with their hit points, what a shipyard can add to it, and what repairs use up. A ship can
            sail with these as they are.
          </p>
          <div className="yard-texts">
            {Object.entries(listNames).map(([list, name]) => (
              <LongTextField
                key={list}
                label={`${name} (JSON)`}
                rows={list === 'repairMaterials' ? 4 : 9}
                spellCheck={false}
                className="font-mono text-sm"
                value={edit.json(list as WrittenList)}
                onChange={(text) => edit.write(list as WrittenList, text)}
              />
            ))}
          </div>
          {edit.isWritten && (
            <TextButton className="justify-self-start" onClick={edit.discardText}>
              Discard JSON edits
            </TextButton>
          )}
        </div>
      </SmallFold>
    </div>
  )
}
