/*
 * Sample content for the specimen page: the app's controls in typical and awkward states, filled
 * with made-up data. `specimens` at the end names the groups, and the page draws each of them on
 * every ground with an id of its own. State lives inside the components, so each copy on the page
 * is worked by itself and forgets everything on a reload. Handlers either change that state, open
 * a dialog or a toast, or do nothing. The exception is `loadCampaign`, which works on the shared
 * loading state and is used by the page as well.
 */
import { Ellipsis } from 'lucide-react'
import { type CSSProperties, useState } from 'react'
import { askConfirm, askPrompt } from '#platform/dialogs.ts'
import { addLargeLoadProgress, startLargeLoad } from '#platform/large-load.ts'
import { toastWithActions } from '#platform/toasts.ts'
import { BesideList } from '../beside-list.tsx'
import { Badge } from '../controls/badge.tsx'
import { Button } from '../controls/button.tsx'
import { CheckboxRow } from '../controls/checkbox-row.tsx'
import { ChipGroup } from '../controls/chips.tsx'
import { Disclosure } from '../controls/disclosure.tsx'
import { FoldSection } from '../controls/fold-section.tsx'
import { IconButton } from '../controls/icon-button.tsx'
import { PersonChoice } from '../controls/person-choice.tsx'
import { RadioRow } from '../controls/radio-row.tsx'
import { NumberField, NumberInput } from '../controls/number-input.tsx'
import { RangeField } from '../controls/range-field.tsx'
import { RemoveButton } from '../controls/remove-button.tsx'
import { SearchField } from '../controls/search-field.tsx'
import { SearchSelectField } from '../controls/search-select.tsx'
import { SegmentedControl } from '../controls/segmented-control.tsx'
import { SelectField } from '../controls/select.tsx'
import { Stepper } from '../controls/stepper.tsx'
import { SwitchRow } from '../controls/switch-row.tsx'
import { TextArea } from '../controls/text-area.tsx'
import { TextField } from '../controls/text-field.tsx'
import { DialogFoot, ThemedDialog } from '../dialogs/themed-dialog.tsx'
import { HitPointMeter } from '../hit-point-meter.tsx'
import { FantasyIcon } from '../icons/fantasy-icon.tsx'
import type { NavigationIcon } from '../icons/navigation-icons.ts'
import { Initial, Person } from '../icons/person.tsx'
import { Figure, FigureHead, FigureTable } from '../lists/figure-table.tsx'
import { RowSheet, RowsWithSheet, SheetRow } from '../lists/rows-with-sheet.tsx'
import { Facts } from '../lists/facts.tsx'
import { PersonGroup, PersonLine } from '../lists/person-groups.tsx'
import { ActionMenu, MenuItem } from '../menus/action-menu.tsx'
import { tabPanel, Tabs } from '../menus/tabs.tsx'
import { EmptyState } from '../messages/empty-state.tsx'
import { ErrorLine } from '../messages/error-line.tsx'
import { SavedTick } from '../messages/saved-tick.tsx'
import { CoinAmountField } from '../money/coin-amount-field.tsx'
import { CoinStack } from '../money/coin-stack.tsx'
import { SignedAmount } from '../money/signed-amount.tsx'
import { columnsFor, GreatWorth, Worth } from '../money/worth.tsx'

/**
 * Groups without ids or shared names of their own, such as `Buttons`, don't take this, though the
 * page passes it to all of them.
 */
interface SpecimenProps {
  /** Differs on every ground: ids and names may not repeat on one page. */
  id: string
}

/**
 * The label serves as the value, too, so that a chosen town can be read straight from the state.
 */
const towns = ['Brine', 'Hollowford', 'Redwick', 'Marrow', 'Larkspur'].map((label) => ({ value: label, label }))
/**
 * Long enough to show how a searchable list copes with many options. Values count from 0 and
 * labels from 1: the value 249 is “Street 250”. Values are texts, as the field's own state is.
 */
const streets = Array.from({ length: 300 }, (_, index) => ({ value: `${index}`, label: `Street ${index + 1}` }))

/** Rows that show their sheet. */
function Debts() {
  // One flag marks the row as chosen and brings its sheet, so the two can't disagree. Choosing the
  // row again closes the sheet, as its own close control does.
  const [isOpen, setOpen] = useState(false)
  return (
    <RowsWithSheet>
      <SheetRow name="A mule" about="Hemi" isChosen={isOpen} onChoose={() => setOpen(!isOpen)}>
        <Worth copper={4710} ruled />
      </SheetRow>
      {isOpen && (
        <RowSheet title="A mule" onClose={() => setOpen(false)}>
          <p className="say">All about the row in hand.</p>
        </RowSheet>
      )}
    </RowsWithSheet>
  )
}

/** A dialog with a form in it, as screens have them. */
function GiveDialog() {
  // The dialog is controlled from here: its button opens it, and it reports its own closing
  // through `onOpenChange`. “Cancel” and “Give” both do no more than close it, since nothing is
  // there to be given.
  const [isOpen, setOpen] = useState(false)
  // Starts at “Street 250”, far down the list, to show how the field opens on a choice that isn't
  // among the first. The state stands outside the dialog, so a street chosen once is still chosen
  // when the form opens again.
  const [street, setStreet] = useState('249')
  return (
    <>
      <Button variant="secondary" onClick={() => setOpen(true)}>
        Open a form
      </Button>
      <ThemedDialog open={isOpen} onOpenChange={setOpen} title="Give to a player">
        <div className="grid gap-4">
          <TextField label="Reason" />
          <SearchSelectField label="Street" value={street} options={streets} onChange={setStreet} />
        </div>
        <DialogFoot>
          <Button variant="ghost" onClick={() => setOpen(false)}>
            Cancel
          </Button>
          <Button onClick={() => setOpen(false)}>Give</Button>
        </DialogFoot>
      </ThemedDialog>
    </>
  )
}

/**
 * Every variant of a button, then the things that buttons open. The answers of `askPrompt` and
 * `askConfirm` are dropped with `void`: only the look of the dialogs matters, and no shop is named
 * or player deleted. The empty handlers are there because the controls are given one, and the menu
 * has an entry of each kind: switched on, plain, disabled with its reason, and dangerous.
 */
function Buttons() {
  return (
    <>
      <div className="flex flex-wrap gap-2">
        <Button>+ Add loot</Button>
        <Button variant="secondary">Split party</Button>
        <Button variant="ghost">Cancel</Button>
        <Button variant="danger">Remove</Button>
        <Button disabled>Review split</Button>
        <IconButton label="More">
          <Ellipsis className="ico" aria-hidden />
        </IconButton>
      </div>
      <div className="flex flex-wrap gap-2">
        <Button
          variant="secondary"
          onClick={() => void askPrompt({ title: 'Name this shop', label: 'Name', defaultValue: 'Salt & Crumb' })}
        >
          Ask for a text
        </Button>
        <Button
          variant="secondary"
          onClick={() =>
            void askConfirm({ title: 'Delete Ana?', body: 'Her coins go too.', tone: 'danger', copy: async () => {} })
          }
        >
          Ask first
        </Button>
        <GiveDialog />
        <Button variant="secondary" onClick={() => toastWithActions('Split 47 gp.', { undo: () => {} })}>
          Say it worked
        </Button>
        <ActionMenu label="Actions">
          <MenuItem label="Show to players" onSelect={() => {}} isOn />
          <MenuItem label="Give" onSelect={() => {}} />
          <MenuItem label="Sell" onSelect={() => {}} disabledReason="No shop is open." />
          <MenuItem label="Remove" onSelect={() => {}} tone="danger" />
        </ActionMenu>
        <RemoveButton label="Remove" title="Remove it?" body="It will be gone." copy={null} onRemove={() => {}} />
      </div>
    </>
  )
}

/**
 * Fields at rest, with a fault, disabled and with a choice. The id ties the faulty amount to its
 * error line: were it the same on two grounds, `aria-describedby` would point both fields at the
 * first line with that id.
 */
function Fields({ id }: SpecimenProps) {
  // Matches none of the towns, so that the field starts without a choice and has its placeholder
  // to show.
  const [town, setTown] = useState('')
  // Shared by the slider and the number field below it, each of which follows the other. Both keep
  // to 50 and 200, but only the slider has steps of 5. A change to one range has to be made in the
  // other as well.
  const [rate, setRate] = useState(100)
  return (
    <>
      <TextField label="Amount" hint="Type a smaller amount, for example 50 gp." defaultValue="47 gp, 1 sp" />
      <div>
        <TextField label="Amount" defaultValue="90 gp" aria-invalid aria-describedby={`${id}-error`} />
        <ErrorLine id={`${id}-error`}>More than the balance.</ErrorLine>
      </div>
      <TextField label="Keeper" disabled defaultValue="Nedda Pell" />
      <SelectField label="Paying from" options={['Party fund · 47 gp, 1 sp']} />
      <SearchSelectField label="Town" value={town} options={towns} onChange={setTown} placeholder="Choose a town…" />
      <SearchField label="Find an item" placeholder="Find an item…" onChange={() => {}} />
      <TextArea aria-label="Notes" placeholder="What happened?" />
      <RangeField label="Sell rate" min={50} max={200} step={5} value={rate} onChange={setRate} display={`${rate}%`} />
      <NumberField label="Sell rate in percent" min={50} max={200} value={rate} onChange={setRate} />
    </>
  )
}

/** One side of a chosen record. */
function Cell({ icon, name, state }: { icon: NavigationIcon; name: string; state: string }) {
  // A fragment, so the icon and both texts become direct children of the tab that takes this as
  // its label, with no box in between that its layout would have to reckon with.
  return (
    <>
      <FantasyIcon ui={icon} size={28} className="fantasy-icon--plain" />
      <span className="tab-name">{name}</span>
      <span className="tab-state">{state}</span>
    </>
  )
}

/**
 * Controls that choose between things, many of them tied to the same few states, so that one press
 * shows several of them changing. The id goes into the prefixes of the tabs and the names of the
 * radios. Radios of one name form one group in a browser: with a name shared between grounds,
 * choosing in one would clear the other.
 */
function Choices({ id }: SpecimenProps) {
  // Drives two switches, a checkbox and both radios. “Music” is its opposite: switching it on
  // calls `setOn(false)`, which turns “Sound cues” off, clears “Hemi” and moves the choice from
  // “To the party fund” to “Rotate”.
  const [isOn, setOn] = useState(true)
  // Has to be a key of the `options` given to the segmented control.
  const [view, setView] = useState('holder')
  // All three rows of tabs follow this one, which is why each has the ids `funds` and `pool`,
  // whatever its labels say. A tab with another id would leave the other two rows with nothing
  // chosen.
  const [tab, setTab] = useState('funds')
  // Starts with the one who has no `classes`, so both kinds of entry are on show, chosen and not.
  const [person, setPerson] = useState('kaito')
  const [count, setCount] = useState(2)
  // Each `tabPanel` gets the same prefix as the tabs above it, or tab and panel wouldn't belong
  // together. The three prefixes differ because the tab ids are the same. The chips and the
  // “Kaito” checkbox have fixed values and empty handlers, so they stay as they are when pressed.
  return (
    <>
      <Tabs
        label="Party"
        prefix={id}
        current={tab}
        onChange={setTab}
        tabs={[
          { id: 'funds', label: 'Funds' },
          { id: 'pool', label: 'Pool', count: 2 },
        ]}
      />
      <p {...tabPanel(id, tab)} className="small">
        What the tab shows.
      </p>
      <Tabs
        look="heads"
        label="Pool"
        prefix={`${id}-heads`}
        current={tab}
        onChange={setTab}
        tabs={[
          { id: 'funds', label: 'In the pool', count: 6 },
          { id: 'pool', label: 'History' },
        ]}
      />
      <p {...tabPanel(`${id}-heads`, tab)} className="small">
        What stands under its title.
      </p>
      <Tabs
        look="parts"
        label="Sawmill"
        prefix={`${id}-parts`}
        current={tab}
        onChange={setTab}
        tabs={[
          { id: 'funds', label: <Cell icon="Storage" name="Storage" state="840 / 4,000" /> },
          { id: 'pool', label: <Cell icon="Work" name="Work" state="1 blocked" /> },
        ]}
      />
      <p {...tabPanel(`${id}-parts`, tab)} className="small">
        One side of the sawmill.
      </p>
      <Stepper value={count} max={5} less="One fewer" more="One more" onChange={setCount} />
      <SegmentedControl
        label="Group by"
        value={view}
        onChange={setView}
        options={{ holder: 'Holder', category: 'Category' }}
      />
      <ChipGroup
        label="Kind"
        value="smith"
        options={[
          { value: 'smith', label: 'Smith' },
          { value: 'inn', label: 'Inn' },
        ]}
        onChange={() => {}}
      />
      <SwitchRow label="Sound cues" hint="Coins, loot and pages" checked={isOn} onChange={setOn} />
      <SwitchRow label="Music" checked={!isOn} onChange={(isOff) => setOn(!isOff)} />
      <CheckboxRow label="Hemi" hint="Player · 12 gp, 9 sp" checked={isOn} onChange={setOn} />
      <CheckboxRow label="Kaito" hint="Is away" checked={false} disabled onChange={() => {}} />
      <RadioRow name={id} label="To the party fund" checked={isOn} onChoose={() => setOn(true)} />
      <RadioRow name={id} label="Rotate" hint="Next: Kaito" checked={!isOn} onChoose={() => setOn(false)} />
      <PersonChoice
        label="Character"
        name={`${id}-person`}
        people={[
          { id: 'hemi', name: 'Hemi', classes: 'Wizard 1' },
          { id: 'kaito', name: 'Kaito' },
        ]}
        value={person}
        onChange={setPerson}
      />
      <p className="flex flex-wrap items-center gap-2">
        <Badge>7/10 uses</Badge> <Badge tone="strong">Equipped</Badge> <Badge tone="danger">Overdue</Badge>
        <Badge tone="role">DM</Badge> <SavedTick saved />
      </p>
    </>
  )
}

/**
 * Amounts in every form they take, all in whole copper: 100 to a gold piece and 10 to a silver
 * one. 88,185 thus reads 881 gp, 8 sp, 5 cp, and 4710 reads 47 gp, 1 sp.
 */
function Money({ id }: SpecimenProps) {
  // Shows as 1 gp 5 sp. The field takes a bare number for copper, as its label says, and the line
  // with the coins comes below it only once something is typed.
  const [price, setPrice] = useState(150)
  // The list is picked for its gaps: 7510 has no copper, 9 has neither gold nor silver, and
  // 12,050,007 has gold and copper but no silver. `columnsFor` must get the greatest of them, or
  // its gold wouldn't fit the column. Amounts are the keys here and in the table, so none may come
  // twice. The labels of `SignedAmount` carry no sign, since it adds its own: -500 comes with “5
  // gp”.
  return (
    <>
      <CoinAmountField label="Price (cp)" value={price} onChange={setPrice} />
      <p className="summed justify-self-start pb-1">
        <GreatWorth copper={88_185} />
      </p>
      <ul style={columnsFor(12_050_007)}>
        {[7510, 9, 65_294, 12_050_007].map((copper) => (
          <li key={copper} className="flex min-h-8 justify-between border-b border-line">
            <span className="self-center">Coin</span>
            <Worth copper={copper} ruled />
          </li>
        ))}
      </ul>
      <GreatWorth copper={4710} className="great--mid" />
      <CoinStack coins={{ cp: 4, sp: 7, ep: 1, gp: 121, pp: 2 }} />
      <p className="flex gap-4">
        <SignedAmount copper={5} label="5 cp" />
        <SignedAmount copper={-500} label="5 gp" />
        <SignedAmount copper={0} label="0 cp" />
      </p>
      <FigureTable label={`Evenings ${id}`}>
        <thead>
          <tr>
            <th scope="col">Evening</th>
            <FigureHead>Net</FigureHead>
            <FigureHead>Worth</FigureHead>
          </tr>
        </thead>
        <tbody>
          {[10_583, -1310, 0].map((copper) => (
            <tr key={copper}>
              <th scope="row">The toll road</th>
              <Figure copper={copper} signed />
              <Figure copper={88_185} />
            </tr>
          ))}
        </tbody>
      </FigureTable>
    </>
  )
}

/**
 * Lists, rows and what folds open. It takes no id, so anything added here that needs one has to
 * ask for `SpecimenProps` first.
 */
function Things() {
  // Names are the keys in these lists and have to differ. The empty one among the persons is there
  // on purpose, to show what stands for somebody without a name. The quantity is held at 3 by an
  // empty handler.
  return (
    <>
      <div className="person-groups">
        <PersonGroup title="In party" count={2} isOpen>
          {['Osk Tarn', 'Mira Holt'].map((name) => (
            <li key={name}>
              <button type="button" className="person-row">
                <PersonLine name={name} about="Level 5 · Druid" />
              </button>
            </li>
          ))}
        </PersonGroup>
      </div>
      <ul>
        {['Steel longblade', 'Mender’s salve', 'Rope, 50 ft'].map((name) => (
          <li key={name} className="row">
            <FantasyIcon entry={{ name, category: 'weapon' }} size={40} />
            <div>
              <p className="name">{name}</p>
              <p className="meta">
                <Facts of={['Drugis Falkson', 'smith']} />
              </p>
            </div>
            <span className="times">×1</span>
            <Worth copper={1500} />
            <IconButton label={`Actions for ${name}`}>
              <Ellipsis className="ico" aria-hidden />
            </IconButton>
          </li>
        ))}
      </ul>
      <p className="flex items-center justify-between">
        <a href="#market" className="link">
          <span className="arrow arrow--back">←</span> Market
        </a>
        <NumberInput aria-label="Quantity" value={3} onChange={() => {}} className="input--blank input--count" />
        <a href="#review" className="link">
          Review <span className="arrow">→</span>
        </a>
      </p>
      <p className="flex gap-2">
        {['Drugis', 'Hemi', 'Hrogvir', 'Kaito', ''].map((name) => (
          <Person key={name} name={name} />
        ))}
        <Initial name="Jo" />
      </p>
      <Disclosure summary="What is this?" variant="inline">
        <p className="small">An answer.</p>
      </Disclosure>
      <FoldSection title="Wallets" hint="6 members">
        <p className="small">What they hold.</p>
      </FoldSection>
      <FoldSection look="line" title="Inventory" hint="5 items · 40 gp">
        <p className="small">One of a record's subjects.</p>
      </FoldSection>
      <BesideList sum={<GreatWorth copper={4710} />} sheet={<p className="say">Sums and forms lie on paper.</p>}>
        <p className="small">A list, which has the sheets beside it where there is room.</p>
      </BesideList>
      <Debts />
      <EmptyState title="Nothing here yet" body="Add an item, and it stands here." />
    </>
  )
}

/** A download that stands still, so that it can be looked at. */
export function loadCampaign() {
  // Starting comes first, as the progress belongs to what was started. Nothing reports any more
  // after the second call. Both pairs of figures tell about the same share: 5.3 of 12.4 million is
  // 43 percent, and 17 of 40 is 42.5. The page passes this on as `refreshRoom`, too, so asking for
  // a refresh there runs the same two calls again.
  startLargeLoad('BRINE1', 12_400_000, 40)
  addLargeLoadProgress(5_300_000, 17)
}

/**
 * Banners, faults and meters. The button sets off the shared loading state, so its effect isn't
 * confined to the ground it was pressed on.
 */
function Notices() {
  // The bar's `--at` is worked out by hand from the line above it: 38 of 212 pages is 17.9
  // percent, hence 18%. The two hit point meters show a high and a low state, 34 and 9 of 41.
  return (
    <>
      <Button variant="secondary" onClick={loadCampaign}>
        Load a large campaign
      </Button>
      <div className="banner">
        <p>Offline. This device keeps its own local campaign.</p>
      </div>
      <div className="banner banner--danger">
        <p>Campaign access ended.</p>
        <Button variant="secondary">Export</Button>
      </div>
      <ErrorLine>The price changed. Review it again; nothing was charged.</ErrorLine>
      <p className="small">Reading Roads of the North: page 38 of 212</p>
      <div className="progress" style={{ '--at': '18%' } as CSSProperties}>
        <i />
      </div>
      <HitPointMeter hp={34} max={41} />
      <HitPointMeter hp={9} max={41} />
    </>
  )
}

/**
 * The keys do more than name the groups: the page takes them for its headings, its React keys and
 * the last part of every id, and it shows the groups in the order they have here. A new group
 * needs only its component and a place in this object.
 */
export const specimens = { Buttons, Fields, Choices, Money, Things, Notices }
