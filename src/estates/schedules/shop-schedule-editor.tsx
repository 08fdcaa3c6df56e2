/*
 * Edits the schedule of one shop as a draft of typed strings and sends it as a shop-schedule
 * command. useDraft keeps the strings under the shop's id, and useCommandForm does the sending and
 * holds the busy state and messages. Cycle and opening days are checked on each render and gate
 * saving, while the figures and the stock preview follow the draft as it is typed. Disabling sends
 * a null schedule through the same form.
 */
import { aroundNames } from '#model/base/text.ts'
import { numberOrRefuse, readNumber } from '#model/base/money/read-number.ts'
import { useRef } from 'react'
import type { Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Form } from '#ui/controls/form.tsx'
import { NumberTextField } from '#ui/controls/number-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { OpeningDays } from './opening-days.tsx'
import {
  draftFromSchedule,
  excludedDays,
  isValidSchedule,
  nextOpening,
  readCycle,
  readDays,
  type ScheduleDraft,
} from './schedule-draft.ts'

interface ShopScheduleEditorProps {
  shop: Shop
  /**
   * Used for the top-up preview alone; a quantity of null means unlimited.
   */
  stock: readonly StockLine[]
  /** The campaign's day. */
  day: number
  disabled: boolean
}

/** When one shop opens, and when its shelves are filled again. */
export function ShopScheduleEditor({ shop, stock, day, disabled }: ShopScheduleEditorProps) {
  const { id, name, schedule } = shop
  const edit = useDraft({ form: `schedule/${id}`, subject: 'shop schedule', stored: draftFromSchedule(schedule) })
  const { draft, isDirty, isClashing, change, settle, reload } = edit
  const form = useCommandForm({
    done: 'Campaign operations saved.',
    failed: 'Schedule failed. Your draft is retained.',
  })
  // A ref will do, since the value is set on focus and read on blur and nothing on screen depends
  // on it.
  const cycleBefore = useRef(draft.cycle)
  // Covers the cycle and the days. Interval and quantity are read by numberOrRefuse when the
  // command is built.
  const isValid = isValidSchedule(draft)
  const isHeld = disabled || form.isBusy

  /** Asked when the field is left: on the way to 14, there is a 1. */
  const reviewCycle = async () => {
    const before = cycleBefore.current
    const cycle = readCycle(draft.cycle)
    // Asks only if the length changed and now shuts out a chosen day: from 7 to 3 with days 0 to
    // 4, positions 3 and 4 are cut off. An unreadable length counts as 0, which would exclude all
    // days, so it is passed over here.
    if (draft.cycle === before || cycle === 0 || excludedDays(readDays(draft.days), cycle).length === 0) return
    const isKept = await askConfirm({
      title: 'Keep the excluded opening days for review?',
      body: 'The shorter cycle excludes selected opening days. They must be corrected before saving.',
      confirmLabel: 'Keep for review',
    })
    // Refusing brings back the length from before the field was entered. The days stay as they are
    // either way, and an excluded one keeps the draft invalid.
    if (!isKept) change({ cycle: before })
  }
  // The restock interval counts from the day of saving: saved on day 12 with an interval of 5, the
  // next top-up is due on day 17. Days are sent in the order typed.
  const save = () =>
    form.send(
      () => ({
        kind: 'shop-schedule',
        shopId: id,
        schedule: {
          cycleDays: readCycle(draft.cycle),
          openDays: readDays(draft.days),
          restockEveryDays: numberOrRefuse(draft.interval),
          restockQuantity: numberOrRefuse(draft.quantity),
          lastRestockDay: day,
        },
      }),
      () => settle(),
    )
  const disable = async () => {
    const question = {
      title: 'Discard your unsaved schedule?',
      body: 'The stored schedule is disabled too.',
      tone: 'danger',
      copy: null,
      confirmLabel: 'Discard and disable schedule',
    } as const
    // A draft without changes has nothing to lose, so the schedule is then disabled without a
    // question.
    if (isDirty && !(await askConfirm(question))) return
    await form.send(() => ({ kind: 'shop-schedule', shopId: id, schedule: null }), edit.discard)
  }
  const loadAgain = async () => {
    // Old messages are hushed only if the reload went ahead; otherwise they still belong to the
    // draft on screen.
    if (await reload('Discard unsaved shop schedule changes?', 'Current settings reload.')) form.hush()
  }
  // One field of the draft with its limits. The 1 to 30 given for the cycle must match the range
  // in readCycle, or the input would admit lengths that count as 0.
  const number = (label: string, field: keyof ScheduleDraft, [min, max]: readonly [number, number]) => (
    <NumberTextField label={label} required step={1} {...{ min, max }} {...edit.field(field)} />
  )
  // onSend repeats the conditions that disable the submit button, so the rule holds however the
  // form is submitted. Reloading stays possible while the other controls are held.
  return (
    <Form
      aria-label={`Schedule of ${name}`}
      className="schedule"
      onSend={() => !isHeld && !isClashing && isValid && save()}
    >
      <div
        className="max-w-52"
        onFocus={() => {
          // React's focus and blur events bubble, so this wrapper hears the field inside it and
          // notes the length before typing starts.
          cycleBefore.current = draft.cycle
        }}
        onBlur={() => void reviewCycle()}
      >
        <fieldset disabled={isHeld}>{number('Cycle length in days', 'cycle', [1, 30])}</fieldset>
      </div>
      <OpeningDays draft={draft} day={day} disabled={isHeld} onChange={(days) => change({ days })} />
      {!isValid && (
        <ErrorLine>Choose distinct opening days within the cycle. Review excluded selections before saving.</ErrorLine>
      )}
      <fieldset disabled={isHeld} className="schedule-restock">
        {number('Restock every in-game days (0 disables)', 'interval', [0, 3650])}
        {number('Restock each finite item to at least', 'quantity', [1, 100_000])}
      </fieldset>
      <p className="small">{figuresText(shop, draft, day)}</p>
      <Disclosure summary="Scheduled top-up preview" variant="inline">
        <ul className="small schedule-preview">
          {stock.map((line) => (
            <li key={line.id}>
              {aroundNames(line.name)}:{' '}
              {line.quantity === null
                ? 'Unlimited; unchanged'
                : `${line.quantity} → ${Math.max(line.quantity, readNumber(draft.quantity).number ?? 0)} at the next restock`}
            </li>
          ))}
          {stock.length === 0 && <li className="hint">The shop has no stock.</li>}
        </ul>
      </Disclosure>
      <p className="small hint">
        Saving starts a new restocking interval today. Scheduled restock tops up to a target; Market Restock adds units.
        Manual Open/Close disables this schedule.
      </p>
      <DraftNotice of={edit} />
      <FormMessages error={form.error} notice={form.notice} />
      <div className="flex flex-wrap gap-y-2 gap-x-4">
        <Button type="submit" variant={isDirty ? 'primary' : 'secondary'} disabled={isHeld || isClashing || !isValid}>
          Save {name} schedule
        </Button>
        {schedule && (
          <Button variant="outline" disabled={isHeld} onClick={() => void disable()}>
            Disable {name} schedule
          </Button>
        )}
        <Button variant="ghost" onClick={() => void loadAgain()}>
          Reload {name} schedule
        </Button>
      </div>
    </Form>
  )
}

/**
 * Position and next opening come from the draft, the top-up from the stored schedule. On day 12
 * with a cycle of 7 and days 0 to 4, the position is Day 6 and the next opening day 14.
 */
function figuresText({ schedule }: Shop, draft: ScheduleDraft, day: number): string {
  const cycle = readCycle(draft.cycle)
  const opening = nextOpening(draft, day)
  // Without a readable cycle the first entry is false, and the filter drops it before joining.
  return [
    cycle > 0 && `Cycle position Day ${(day % cycle) + 1}.`,
    opening === undefined
      ? 'No opening day selected.'
      : `Next open at campaign day ${opening}, conditional on approved in-game time.`,
    schedule && schedule.restockEveryDays > 0
      ? `Stored next top-up eligible at campaign day ${schedule.lastRestockDay + schedule.restockEveryDays}.`
      : 'Stored automatic restock is disabled.',
  ]
    .filter(Boolean)
    .join(' ')
}
