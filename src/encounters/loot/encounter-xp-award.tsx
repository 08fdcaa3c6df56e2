/*
 * Lets the DM settle the experience for an encounter before the award, and shows it again from the
 * receipt afterwards. The caller holds just the fields the DM touched; currentXpChoice lays them
 * over the suggestion, and the form draws the result and reports partial changes through onChange.
 * readXpChoice turns that choice into a plan or a problem, and the preview and the amount fields
 * both rely on it. Amounts stay text while they are typed. The receipt view shares none of this
 * and reads stored numbers.
 */
import { formatCount } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import type { XpAwardReceipt } from '#model/records/encounters/kept-encounter.ts'
import { encounterReason, encounterXp } from '#model/rules/encounters/encounter-xp.ts'
import { eligibleSplitRecipients } from '#model/rules/splits/plan-coin-split.ts'
import { SplitRecipientPicker } from '#party/split/split-recipient-picker.tsx'
import { Button } from '#ui/controls/button.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { Select } from '#ui/controls/select.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { Person } from '#ui/icons/person.tsx'
import { FormEntry } from '../form-entry.tsx'
import { longestReason, readXpChoice, suggestedXpChoice, type XpChoice, xpIn } from './xp-choice.ts'

/**
 * The section with this id has a tabIndex of -1, so code elsewhere can move focus to it as well as
 * scroll there.
 */
export const xpPartId = 'award-xp'

interface EncounterXpAwardProps {
  encounter: Encounter
  table: CampaignTable
  /**
   * Decides which units are offered and whether the milestone hint shows. What is really given
   * follows choice.unit, so a party that counts XP can still be given a milestone.
   */
  mode: 'xp' | 'milestone'
  choice: XpChoice
  /**
   * Gets just the fields that changed, in the shape currentXpChoice accepts as touched.
   */
  onChange: (next: Partial<XpChoice>) => void
}

/**
 * Keyed by mode. A milestone party is not offered XP at all, and 'none' is there in both lists.
 * The const assertion keeps the values as literals, which the control's unit type needs.
 */
const units = {
  xp: [
    { value: 'xp', label: 'Give XP' },
    { value: 'milestone', label: 'A milestone' },
    { value: 'none', label: 'No XP' },
  ],
  milestone: [
    { value: 'milestone', label: 'A milestone' },
    { value: 'none', label: 'Nothing' },
  ],
} as const

/** What the characters learned of a fight: suggested from the enemies, decided by the DM. */
export function EncounterXpAward({ encounter, table, mode, choice, onChange }: EncounterXpAwardProps) {
  const { unit, purseIds, reason } = choice
  // With a plan the shares are previewed; without one the problem is announced in their place.
  const { plan, problem } = readXpChoice(choice)
  // A recipient whose purse is gone from the table still gets a readable label.
  const nameOf = (id: string) => table.purses.find((purse) => purse.id === id)?.name ?? 'Removed character'
  // With the unit 'none' just the heading and the control remain. For milestones the preview
  // ignores each share's gain and shows +1. XP left over is mentioned only while nobody has been
  // chosen to receive it.
  return (
    <section id={xpPartId} tabIndex={-1} className="award-part" aria-label="Experience from this encounter">
      <h3 className="subheading">Experience</h3>
      {mode === 'milestone' && (
        <p className="small">
          This party levels by milestones, so the award can mark a milestone instead of giving XP.
        </p>
      )}
      <SegmentedControl<XpChoice['unit']>
        label="Experience award"
        value={unit}
        onChange={(next) => onChange({ unit: next })}
        options={units[mode]}
      />
      {unit !== 'none' && (
        <>
          <SplitRecipientPicker
            table={table}
            actor="dm"
            selected={purseIds}
            onChange={(ids) => onChange({ purseIds: ids })}
            legend={unit === 'xp' ? 'Split among' : 'Mark a milestone for'}
          />
          {unit === 'xp' && <XpAmount encounter={encounter} choice={choice} onChange={onChange} nameOf={nameOf} />}
          <FormEntry label="Reason players see">
            <TextInput
              maxLength={longestReason}
              placeholder="Encounter"
              value={reason}
              onChange={(reason) => onChange({ reason })}
            />
          </FormEntry>
          <p className="small hint">
            Players read this with the award: “{encounterReason({ reason }, '')}”. Change it if the encounter’s name
            gives something away; left empty, it says “Encounter”.
          </p>
          {plan ? (
            <ul className="slip lines" data-tone="paper" aria-label="XP preview">
              {plan.shares.map(({ purseId, gain }) => (
                <li key={purseId}>
                  <span className="flex items-center gap-2.5">
                    <Person
                      name={nameOf(purseId)}
                      portrait={table.purses.find(({ id }) => id === purseId)?.portrait}
                      small
                    />
                    {nameOf(purseId)}
                  </span>
                  <strong className="figure">{unit === 'xp' ? `+${formatCount(gain)} XP` : '+1 milestone'}</strong>
                </li>
              ))}
              {plan.remainder > 0 && plan.remainderTo === null && (
                <li className="small">{formatCount(plan.remainder)} XP is not awarded.</li>
              )}
            </ul>
          ) : (
            <p role="status" className="text-alarm font-semibold">
              {problem}
            </p>
          )}
          <p className="small hint">
            Levels never change by themselves: a sheet shows Ready to level up once a level is due. Given once with this
            award; a retry never gives it twice.
          </p>
        </>
      )}
    </section>
  )
}

type XpAmountProps = Pick<EncounterXpAwardProps, 'encounter' | 'choice' | 'onChange'> & {
  nameOf: (id: string) => string
}

/**
 * Edits the amount in one of two forms. While shares is null there is one total to divide;
 * otherwise shares holds a text for each recipient's id. The total is not cleared when shares are
 * set, so going back to an even split finds it as it was.
 */
function XpAmount({ encounter, choice, onChange, nameOf }: XpAmountProps) {
  // remainderTo can still name someone who has since been unticked. The select checks it against
  // purseIds and then shows that the remainder stays unawarded.
  const { total, shares, purseIds, remainderTo } = choice
  const { plan } = readXpChoice(choice)
  // Worked out from the combatants at each render, whatever the DM has typed. The button to use it
  // appears only for an even split, when the suggestion is above zero and differs from the number
  // in the field.
  const suggested = encounterXp(encounter.combatants)
  // Tells where each number comes from: an enemy worth 50 by its challenge rating reads "50 by
  // CR", one with its own XP shows the number alone, and one with neither is named as having no XP
  // or CR.
  const enemies = suggested.rows.map(({ name, xp, from }) =>
    from === 'none' ? `${name} no XP or CR` : `${name} ${formatCount(xp)}${from === 'cr' ? ' by CR' : ''}`,
  )
  return (
    <>
      <p className="small hint">
        Suggested: {formatCount(suggested.total)} XP ({enemies.join(', ') || 'no enemies'}).
      </p>
      {shares ? (
        <div role="group" aria-label="Each share (XP)" className="form-entries">
          {purseIds.map((id) => (
            <FormEntry key={id} label={nameOf(id)} width="half">
              <NumberText
                aria-label={`XP for ${nameOf(id)}`}
                value={shares[id] ?? ''}
                onChange={(text) => onChange({ shares: { ...shares, [id]: text } })}
              />
            </FormEntry>
          ))}
        </div>
      ) : (
        <FormEntry label="Total XP">
          <NumberText value={total} onChange={(text) => onChange({ total: text })} />
        </FormEntry>
      )}
      <div className="actions award-others">
        {!shares && suggested.total > 0 && xpIn(total) !== suggested.total && (
          <Button variant="ghost" onClick={() => onChange({ total: String(suggested.total) })}>
            Use the suggestion
          </Button>
        )}
        <Button
          variant="ghost"
          onClick={() => {
            // Setting single shares begins from the even split, so the DM adjusts numbers instead
            // of typing them all: 100 XP among three, with the remainder unawarded, fills in 33
            // for each. If the choice gives no plan, the fields begin at 0. Someone ticked later
            // has no entry yet and gets an empty field.
            const gains = purseIds.map((id) => [id, String(plan?.shares.find((row) => row.purseId === id)?.gain ?? 0)])
            // The same button goes both ways. Going back sets shares to null, which discards the
            // amounts typed for each recipient.
            onChange({ shares: shares ? null : Object.fromEntries(gains) })
          }}
        >
          {shares ? 'Split a total evenly instead' : 'Set each share'}
        </Button>
      </div>
      {!shares && plan && plan.remainder > 0 && (
        <>
          <FormEntry label={`Remainder: ${formatCount(plan.remainder)} XP`}>
            <Select
              aria-label="Who gets the XP remainder"
              none="Keep it unawarded"
              options={purseIds.map((id) => ({ value: id, label: `Give it to ${nameOf(id)}` }))}
              value={purseIds.includes(remainderTo) ? remainderTo : ''}
              onChange={(remainderTo) => onChange({ remainderTo })}
            />
          </FormEntry>
          <p className="small hint">
            Each share is rounded down; nothing extra is given unless you choose who gets it.
          </p>
        </>
      )}
    </>
  )
}

/** The choice as it stands: what the DM touched, on top of what is suggested. Who left the party is out of it. */
export function currentXpChoice(
  table: CampaignTable,
  encounter: Encounter,
  mode: 'xp' | 'milestone',
  touched: Partial<XpChoice>,
): XpChoice {
  // Eligibility is asked of the table as it is now, since a choice the DM touched earlier may list
  // someone who is no longer offered.
  const offered = new Set(eligibleSplitRecipients(table, 'dm').map(({ id }) => id))
  // Spread order matters: a touched field wins over its suggestion, and an untouched one keeps
  // following the table and the encounter as they change.
  const choice = { ...suggestedXpChoice(table, encounter, mode), ...touched }
  // Filters after the merge, so suggested and touched recipients are both covered. Touched ids a
  // and b with b no longer offered leave just a.
  return { ...choice, purseIds: choice.purseIds.filter((id) => offered.has(id)) }
}

interface XpAwardReceiptViewProps {
  receipt: XpAwardReceipt
  nameOf: (purseId: string) => string
}

/**
 * Draws the stored award without working anything out again, so later changes to the encounter or
 * the party do not alter its amounts. Names do come from the caller's present purses.
 */
export function XpAwardReceiptView({ receipt, nameOf }: XpAwardReceiptViewProps) {
  // A receipt without a remainder counts as 0 and gets no extra row. A remainder that was given to
  // someone is already inside that share: 100 XP may read 34, 33 and 33 with a remainder of 1,
  // which must not be added again.
  const { unit, total, shares, remainder = 0, remainderTo } = receipt
  // A milestone has no amount to show, so its heading counts the shares and each row reads +1.
  const isXp = unit === 'xp'
  return (
    <section aria-label="Experience awarded">
      <h4 className="caps">
        {isXp ? 'Experience' : 'Milestone'} · {isXp ? `${formatCount(total)} XP` : `${shares.length} marked`}
      </h4>
      <ul className="lines">
        {shares.map(({ purseId, gain }) => (
          <li key={purseId}>
            {nameOf(purseId)}
            <strong className="figure">{isXp ? `+${formatCount(gain)} XP` : '+1 milestone'}</strong>
          </li>
        ))}
        {remainder > 0 && (
          <li>
            Remainder {remainderTo ? `(included in ${nameOf(remainderTo)}'s share)` : 'kept unawarded'}
            <strong className="figure">{formatCount(remainder)} XP</strong>
          </li>
        )}
      </ul>
    </section>
  )
}
