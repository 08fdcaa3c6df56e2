/*
 * Shows a choice of price lists with a sentence beneath on what the chosen one means for the given
 * kind of provider. The caller holds the choice: the value comes in, and a click goes out through
 * onChange. The sentence is looked up by kind and then by preset, and both levels are full
 * Records, so each pair has its text. The prices in those texts are plain words, so editing one
 * changes what is read and not what is charged.
 */
import type { ServiceProviderKind } from '#model/records/places/service-kinds.ts'
import type { ServicePreset } from '#model/rules/services/presets/preset-offers.ts'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'

/**
 * The order of the keys is the order of the segments, since Object.entries keeps string keys as
 * they were written.
 */
export const presetLabels: Readonly<Record<ServicePreset, string>> = {
  'srd-5.2.1': 'SRD 5.2.1',
  'srd-5.1': 'SRD 5.1',
  blank: 'Blank',
}

/**
 * Object.entries widens the keys to string. The cast brings the type back, and it holds because
 * presetLabels is typed to have exactly the keys of ServicePreset.
 */
const options = Object.entries(presetLabels).map(([value, label]) => ({ value: value as ServicePreset, label }))

/**
 * Named like the preset so that the tables below can take it with the shorthand `blank`. Kinds
 * whose offers go by another word, such as subjects or roles, write their own.
 */
const blank = 'No offers: add your own.'
/**
 * For kinds where both SRD versions share one text. Where the blank text differs as well, the
 * result is spread first and `blank` is written after it; the other way round, the spread would
 * put the common text back.
 */
const always = (hint: string): Readonly<Record<ServicePreset, string>> => ({
  'srd-5.2.1': hint,
  'srd-5.1': hint,
  blank,
})

/**
 * The Record type makes a new provider kind fail to compile until it has a text for each preset.
 * The texts show how far two lists can differ: for a brew of 100 gp, the 5.2.1 rule of price ÷ 10
 * gives 10 days, while 5 gp of work a day under 5.1 gives 20.
 */
const hints: Readonly<Record<ServiceProviderKind, Readonly<Record<ServicePreset, string>>>> = {
  temple: {
    'srd-5.2.1':
      "SRD 5.2.1 Spellcasting Services prices plus each spell's component. Applying a preset fills missing offers and unset prices only; edited prices stay.",
    'srd-5.1':
      'SRD 5.1 gives no fixed rates (1st–2nd level “might cost 10 to 50 gold pieces”). It fills levels 1–2 at 50 gp and leaves higher levels as unpriced drafts for you to set.',
    blank,
  },
  workshop: {
    'srd-5.2.1':
      "SRD 5.2.1: scrolls at twice the scribing cost and its days (the scroll's value); a Potion of Healing takes a day, other brews the crafting rule (price in gp ÷ 10 days). A tailor makes clothes from the SRD 5.1 equipment list by the same rule, with half the price in cloth the party may bring. Applying a preset fills missing offers and unset prices only.",
    'srd-5.1':
      'SRD 5.1 has no scroll-scribing rule, so scrolls stay unpriced drafts; brews take the SRD 5.1 crafting pace (5 gp of work a day).',
    blank,
  },
  inn: {
    'srd-5.2.1': 'Six classes of rooms, from 7 cp a night, with meals from 1 cp (SRD 5.2.1).',
    'srd-5.1': "The same six classes of rooms; a meal is a day's food, from 3 cp (SRD 5.1).",
    blank,
  },
  trainer: {
    ...always(
      "The SRD has no training price: a training day costs SRD skilled hireling pay, 2 gp (5.2.1 and 5.1 agree). Subjects: Thieves' tools, a language, weapon drills; edit or add your own.",
    ),
    blank: 'No subjects: add your own.',
  },
  stable: always(
    "Stabling 5 sp an animal a night with feed 5 cp a day (SRD 5.2.1 and 5.1 agree). SRD 5.2.1 has no coach fare, so both use SRD 5.1's 3 cp a mile per passenger.",
  ),
  courier: always(
    'Letters at SRD Messenger pay, 2 cp a mile (5.1 and 5.2.1 agree), over the distance you set for each destination.',
  ),
  sage: always(
    "Identify at 50 gp (SRD 5.2.1, a level 1 spell; SRD 5.1's top of 10–50 gp). The pearl is the sage's own and isn't consumed. DM review: you write the answer.",
  ),
  fence: {
    ...always("A fence has no price list: it buys at its shop's rate. Apply the fence preset to the shop below."),
    blank: "A fence has no price list: it buys at its shop's rate. Apply the fence preset to the shop below.",
  },
  bank: {
    ...always(
      'Starting terms for loans that name this bank: 5% simple every 30 days, up to 500 gp (a house default; the SRD has no lending rule).',
    ),
    blank: 'No starting terms: you set every loan yourself.',
  },
  hire: {
    ...always(
      'SRD 5.2.1 hireling pay: a skilled guard at 2 gp a day and an untrained porter at 2 sp a day (the same in SRD 5.1).',
    ),
    blank: 'No roles: add your own.',
  },
}

interface PresetPickerProps {
  value: ServicePreset
  onChange: (preset: ServicePreset) => void
  /**
   * Without a kind, the texts for a temple are shown.
   */
  kind?: ServiceProviderKind
}

/** Which price list a provider's offers are taken from. */
export function PresetPicker({ value, onChange, kind = 'temple' }: PresetPickerProps) {
  // The help text is read from the table at each render, so it follows the value and needs no
  // state.
  return (
    <div className="field">
      <span className="label">Price preset</span>
      <SegmentedControl label="Price preset" value={value} onChange={onChange} options={options} />
      <span className="help">{hints[kind][value]}</span>
    </div>
  )
}
