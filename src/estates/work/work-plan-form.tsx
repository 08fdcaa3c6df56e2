/*
 * Turns a recipe, a payer and the shares of the party into a new project. The draft keeps only
 * what the user chose; the recipe and purse in force are worked out from it on each render, with
 * fallbacks where nothing was chosen. On sending, these are put together into a complete job at
 * stage zero, whose status depends on the seat. After that the draft is discarded.
 */
import { randomId } from '#contract/cryptography.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { refuse } from '#model/base/refusal.ts'
import { countOf } from '#model/base/text.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import type { PropertyRecipe } from '#model/records/estates/property-recipe.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { siteTemplates } from '#model/rules/estates/property-storage.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { useFirstChoice } from '#ui/controls/use-first-choice.ts'
import type { PropertyPart } from '../operations/property-part.ts'
import { PurseField } from '../operations/purse-field.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { ShareFields, ShareInput } from './share-fields.tsx'

/**
 * The blank choices mean that nobody has picked yet, and they let the fallbacks below take effect.
 * The object is shared by all blank drafts, so changes have to make copies, as the handlers here
 * do.
 */
const nothingPlanned = {
  chosenRecipe: '',
  payerId: '',
  shares: {} as Readonly<Record<string, number>>,
  paidWorkers: 0,
  notes: '',
}

/** Plans a project from a recipe of the property. The DM's begins at once, a player's waits for the DM. */
export function WorkPlanForm({ holding, site, state }: PropertyPart) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  // The seat is passed along, so the choice of purses depends on who is looking.
  const payers = useLedgerValue((table) => pursesToChoose(table, seat)) ?? []
  const day = useLedgerValue(({ journal }) => parseFinance(journal.finance).day) ?? 0
  // A site can have several templates, and some have no recipes; all that exist are offered in one
  // list.
  const recipes = siteTemplates(state, site).flatMap((template) => template.recipes ?? [])
  const [firstRecipe] = useFirstChoice(recipes[0]?.key)
  const edit = useDraft({ form: `work/${holding.id}`, subject: 'work plan', blank: () => nothingPlanned })
  const { draft, change } = edit
  const { chosenRecipe, payerId, shares, paidWorkers, notes } = draft
  const recipeKey = chosenRecipe || firstRecipe
  // Undefined when there is no recipe, or when the chosen one has since gone from the templates.
  // The form is then disabled.
  const recipe = recipes.find(({ key }) => key === recipeKey)
  const purseId = chosenOrOnly(payers, payerId, holding.purseId)?.id ?? ''
  // Taken from the payers, so a share can only be given to a character whose purse this seat may
  // choose, and who belongs to the party.
  const people = payers.filter(({ kind, nonParty }) => kind === 'character' && !nonParty)
  return (
    <PropertyCommandForm
      title="Plan property work"
      label={isDm ? 'Approve work plan' : 'Submit for DM review'}
      // What was asked for would stand there to be asked for again.
      edit={{ ...edit, settle: edit.discard }}
      disabled={!recipe || !site.enabled}
      command={() => {
        // Stops the command without a recipe, and lets the lines below rely on having one.
        const chosen = recipe ?? refuse('Choose a reviewed recipe.')
        // No job before marks this as a new project. The whole recipe goes into the job beside its
        // key, so the job carries its own terms. Shares of 0 are left out, as are those of people
        // no longer listed: ana 50 and ben 0 give one assignment, for ana. Checks start unapproved
        // even when the DM plans the work.
        return {
          kind: 'estate-job',
          before: null,
          job: {
            id: randomId(),
            propertyId: holding.id,
            purseId,
            name: chosen.name,
            recipeKey: chosen.key,
            recipe: chosen,
            status: isDm ? 'active' : 'draft',
            stage: 0,
            progress: 0,
            paidProgress: 0,
            paidCopper: 0,
            assignments: people.flatMap(({ id }) => (shares[id] ? { purseId: id, share: shares[id] } : [])),
            paidWorkers,
            approvedChecks: false,
            checkNotes: notes,
            message: 'Awaiting materials and any required DM checks.',
            requestedBy: 'local',
            createdDay: day,
          },
        }
      }}
    >
      <SearchSelectField
        label="Work recipe"
        value={recipeKey}
        placeholder="DM: add a recipe in the estate workshop"
        options={recipes.map(({ key, name }) => ({ value: key, label: name }))}
        onChange={(chosenRecipe) => change({ chosenRecipe })}
      />
      {recipe && <p className="work-quote">{recipeQuote(recipe, state)}</p>}
      <PurseField
        label="Pay contractors from"
        value={purseId}
        purses={payers}
        onChange={(payerId) => change({ payerId })}
      />
      <ShareFields
        people={people}
        label="share of downtime day (%)"
        shareOf={(id) => shares[id] ?? 0}
        onChange={(id, share) => change({ shares: { ...shares, [id]: share } })}
      />
      <label className="work-count">
        Paid full-day workers
        <ShareInput {...edit.field('paidWorkers')} />
      </label>
      <LongTextField label="Tools, checks & work notes" rows={2} maxLength={2000} {...edit.field('notes')} />
    </PropertyCommandForm>
  )
}

/**
 * Joins labor, requirement and materials into one line of text for the chosen recipe.
 */
function recipeQuote(recipe: PropertyRecipe, { materials }: Pick<PropertyOperationsState, 'materials'>): string {
  const { laborDays, laborCostCopper, requirement } = recipe
  // A material that is no longer defined shows its key in place of a name, so the quantity is
  // still told.
  const needed = recipe.materials.map(
    ({ materialKey, quantity }) =>
      `${quantity} ${materials.find(({ key }) => key === materialKey)?.name ?? materialKey}`,
  )
  const terms = `${countOf(laborDays, 'full labor day')} · full paid-labor quote ${formatCopper(laborCostCopper)}.`
  // Empty pieces are dropped before joining, so a recipe without requirement or materials leaves
  // no stray blanks.
  return [terms, requirement, needed.join(' · ')].filter(Boolean).join(' ')
}
