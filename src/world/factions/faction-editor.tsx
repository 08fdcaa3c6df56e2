/*
 * Edits a faction as a draft of typed text and saves it with one command. useFactionDraft holds
 * the draft; each section reads its part of it and hands back a changed part through set. On
 * submit the draft is validated first: a sentence stops the save and is shown, while a valid
 * faction is sent with the id and revision it started from. Only after the command succeeds is the
 * draft settled and the caller told. The hints on the folded sections are worked out from the
 * unsaved draft, so they follow the typing.
 */
import { byName } from '#ledger/whole-ledger.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import { useState } from 'react'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import { randomId } from '#contract/cryptography.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { signedPercentText } from '#model/rules/prices/price-breakdown.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { FootBar } from '#shell/frame/foot-bar.tsx'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import {
  factionRanges,
  type FactionFormDraft,
  factionFormDraft,
  type Ticked,
  type TierDraft,
  validateFactionForm,
} from './faction-form.ts'
import { ShopPriceFields, TierFields } from './tier-fields.tsx'
import { useFactionData } from './use-faction-data.ts'
import { useFactionDraft } from './use-faction-draft.ts'

interface FactionEditorProps {
  /** Null for a new one. */
  before: Faction | null
  /**
   * Gets the id as well, because the id of a new faction is made in the editor and the caller
   * can't know it before.
   */
  onDone: (told: ToldOutcome, factionId: string) => void
  onDirty?: (isDirty: boolean) => void
}

/** Adds a faction, or changes what it is called, what it controls and how its view of the party moves prices. */
export function FactionEditor({ before, onDone, onDirty }: FactionEditorProps) {
  const { market, shops } = useFactionData()
  // randomId is passed, not called, so React runs it once per mount. The id stays the same over
  // renders and repeated tries; a fresh one per render would also change the key of the command
  // each time. It goes unused when an existing faction is edited.
  const [newId] = useState(randomId)
  // The sentence from validation. It is kept apart from the error of the command and is shown
  // before it.
  const [fault, setFault] = useState('')
  const factionId = before?.id ?? newId
  // The 0 for a new faction serves only the key of the command below; the save itself sends null.
  const revision = before?.revision ?? 0
  // New factions share the name faction/new. The random id isn't part of it, as that differs each
  // time the form is mounted.
  const edit = useFactionDraft({
    form: `faction/${before?.id ?? 'new'}`,
    subject: 'faction',
    stored: before ? factionFormDraft(before) : undefined,
    // A function, so the draft of a blank faction is built only when it is asked for.
    blank: () => factionFormDraft(null),
    onDirty,
  })
  const { draft, change: set } = edit
  // The draft is part of the key, so each edit gives the command new inputs. It is turned into
  // text because arrays and objects made anew on each render would never compare as equal.
  const { isBusy, error, send } = useLocationCommand(JSON.stringify([factionId, revision, draft]))

  const save = async () => {
    // Returns either the fields to save or a sentence. The sets hold what the campaign has now, so
    // ticked shops and places that were removed meanwhile drop out without stopping the save.
    const faction = validateFactionForm(draft, {
      locationIds: new Set(market.locations.map(({ id }) => id)),
      shopIds: new Set(shops.map(({ id }) => id)),
    })
    // Also clears the sentence of an earlier try once the draft is valid.
    setFault(typeof faction === 'string' ? faction : '')
    if (typeof faction === 'string') return
    // The expression before && revision yields null for a new faction and the revision for an
    // existing one, even when that is 0, since it is before that is tested.
    await send(
      { kind: 'faction-save', factionId, revision: before && revision, faction },
      before ? 'Faction saved.' : 'Faction added. It stays hidden from players until you reveal it.',
      (told) => {
        // The draft is settled first, as onDone may close the editor.
        edit.settle()
        onDone(told, factionId)
      },
    )
  }

  // While the draft clashes, a submit does nothing, whether by the button or by the Enter key.
  return (
    <Form aria-label={before ? `Edit ${before.name}` : 'Add a faction'} onSend={() => !edit.isClashing && save()}>
      <fieldset disabled={isBusy} className="faction-form">
        <div className="faction-fields">
          <div className="col-span-full">
            <TextField label="Name" hint='For example "The Black Hand".' maxLength={80} {...edit.field('name')} />
          </div>
          <LongTextField
            label="Description (players see it once revealed)"
            rows={3}
            maxLength={1000}
            {...edit.field('description')}
          />
          <LongTextField label="Note (DM only)" rows={3} maxLength={1000} {...edit.field('note')} />
        </div>
        <div>
          <FoldSection look="line" title="Controls" hint={controlsHint(draft, market, shops)}>
            <p className="small hint">
              The party's attitude sets prices at these shops, and every shop in these places and their areas.
            </p>
            <Ticks
              label="Places"
              options={byName(market.locations).map(({ id }) => ({ id, name: locationLabel(market, id) }))}
              ticked={draft.places}
              onChange={(places) => set({ places })}
            />
            <Ticks label="Shops" options={shops} ticked={draft.shops} onChange={(ticked) => set({ shops: ticked })} />
            {shops.length === 0 && <p className="small hint">No shops yet.</p>}
          </FoldSection>
          <FoldSection look="line" title="Tiers and prices" hint={tiersHint(draft.tiers)}>
            <TierFields tiers={draft.tiers} onChange={(tiers) => set({ tiers })} />
          </FoldSection>
          <FoldSection
            look="line"
            title="A shop's own prices (optional)"
            hint={draft.overrides.length === 0 ? 'None: all follow the tiers' : countOf(draft.overrides.length, 'shop')}
          >
            <ShopPriceFields
              tiers={draft.tiers}
              overrides={draft.overrides}
              shops={shops}
              onChange={(overrides) => set({ overrides })}
            />
          </FoldSection>
          <FoldSection look="line" title="Favor" hint={`${draft.favorRatePercent || 0} Favor for 100 renown gained`}>
            <FormField
              label="Favor per 100 renown gained"
              hint="100: each renown point gained earns 1 Favor. Losing renown never removes Favor."
            >
              <NumberText {...factionRanges.favorRate} {...edit.field('favorRatePercent')} />
            </FormField>
          </FoldSection>
        </div>
        <FootBar label="Save" className="reach--form">
          <DraftNotice of={edit} />
          <FormMessages
            error={fault || error}
            notice={before ? '' : 'It stays hidden from players until you reveal it.'}
          />
          <Button type="submit">{isBusy ? 'Saving…' : before ? 'Save faction' : 'Add faction'}</Button>
        </FootBar>
      </fieldset>
    </Form>
  )
}

/** "Harbour stairs · 1 shop" */
function controlsHint(draft: FactionFormDraft, market: MarketState, shops: readonly Shop[]): string {
  // Goes through the market's places, not the draft's, so names are current and places that are
  // gone aren't told. The shops below are counted in the same way, which matches what a save would
  // keep.
  const places = market.locations.filter(({ id }) => findById(draft.places, id))
  const count = shops.filter(({ id }) => findById(draft.shops, id)).length
  // A count of 0 is left out. With nothing ticked at all the joined text is empty, and "Nothing
  // yet" takes its place.
  const parts = [...places.map(({ name }) => name), ...(count > 0 ? [countOf(count, 'shop')] : [])]
  return parts.join(' · ') || 'Nothing yet'
}

/** "Vilified +50% … Idolized −20%" */
function tiersHint(tiers: readonly TierDraft[]): string {
  // Only the two ends of the ladder are told. An empty list gives two times undefined, which
  // flatMap drops, so the hint is empty.
  const told = [tiers[0], tiers.at(-1)].flatMap((tier) => tier ?? [])
  // Typed text may be unreadable or out of range for a moment. It is told as 0 then: 501 lies
  // above the limit of 500 and shows no change until it is corrected.
  return told
    .map(({ name, percent }) => `${name} ${signedPercentText(readNumber(percent, factionRanges.percent).number ?? 0)}`)
    .join(' … ')
}

interface TicksProps {
  label: string
  options: readonly { id: string; name: string }[]
  ticked: readonly Ticked[]
  /**
   * Gets the whole new list, not just the box that changed.
   */
  onChange: (ticked: readonly Ticked[]) => void
}

/**
 * Holds no state of its own. Ticking appends an id, unticking filters it out, and ticked ids that
 * have no option stay in the list: unticking a in [a, gone] leaves [gone], which validation
 * removes on save.
 */
function Ticks({ label, options, ticked, onChange }: TicksProps) {
  if (options.length === 0) return null
  return (
    <div role="group" aria-label={label} className="faction-ticks">
      {options.map(({ id, name }) => (
        <CheckboxRow
          key={id}
          label={name}
          checked={findById(ticked, id) !== undefined}
          onChange={(isTicked) => onChange(isTicked ? [...ticked, { id }] : ticked.filter((other) => other.id !== id))}
        />
      ))}
    </div>
  )
}
