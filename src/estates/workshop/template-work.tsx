/*
 * Lists the recipes of one template, or puts the recipe editor in the same place while a recipe is
 * being added. `turnTo` switches between the two and notes which way the switch went, so that
 * focus can return to the list's heading. The outcome of a recording goes from the editor into
 * state kept here, and the list shows it as a notice. Each row sums up its recipe from the job
 * stages and from the names in the property state.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import type { PropertyRecipe } from '#model/records/estates/property-recipe.ts'
import type { PropertyTemplate } from '#model/records/estates/property-template.ts'
import { jobStages } from '#model/rules/estates/job-stages.ts'
import { Button } from '#ui/controls/button.tsx'
import { showTop, takeOver } from '#ui/take-over.ts'
import type { PropertyCommandFormProps } from '../operations/property-command-form.tsx'
import { WorkEmblem } from '../work/work-emblem.tsx'
import { RecipeEditor } from './recipe-editor.tsx'

interface TemplateWorkProps {
  template: PropertyTemplate
  state: PropertyOperationsState
  onState: PropertyCommandFormProps['onState']
}

/** What can be built, gathered or produced at such a property, and the form that adds to it in its place. */
export function TemplateWork({ template, state, onState }: TemplateWorkProps) {
  const [isAdding, setAdding] = useState(false)
  // True only when the list comes back from the editor. On the first mount it is false, so the
  // heading doesn't pull focus away from whatever opened the template.
  const [wasAdding, setWasAdding] = useState(false)
  // Kept here because the editor unmounts in the same step that records, and could not show its
  // own outcome.
  const [saved, setSaved] = useState<ToldOutcome>()
  const notice = useOutcomeText(saved)
  const turnTo = (next: boolean) => {
    setAdding(next)
    // `isAdding` is still the value of this render: opening stores false, closing stores true.
    setWasAdding(isAdding)
  }
  // The early return has to stay below the hooks, which must run in the same order in both views.
  if (isAdding)
    return (
      <div ref={showTop} tabIndex={-1} className="work-beside scroll-mt-24">
        <RecipeEditor
          template={template}
          state={state}
          onCancel={() => turnTo(false)}
          onState={onState}
          onRecorded={(told) => {
            setSaved(told)
            turnTo(false)
          }}
        />
      </div>
    )
  const { recipes = [] } = template
  return (
    <section className="sheet template-work" data-tone="paper" aria-labelledby="template-work">
      <h3 ref={wasAdding ? takeOver : undefined} id="template-work" tabIndex={-1} className="heading">
        Work there
      </h3>
      {recipes.length === 0 && <p className="small hint">“{template.name}” has no work yet.</p>}
      <ul>
        {recipes.map((recipe) => (
          <li key={recipe.key}>
            <WorkEmblem work={recipe.name} goods={recipe.output?.name} size={40} />
            <div>
              <p className="font-semibold">{recipe.name}</p>
              <p className="small hint">{effort(recipe, state)}</p>
              <p className="small">{outcome(recipe, state)}</p>
            </div>
          </li>
        ))}
      </ul>
      {notice && (
        <p role="status" className="small">
          {notice}
        </p>
      )}
      <div className="work-foot">
        <Button onClick={() => turnTo(true)}>
          <Plus className="ico" aria-hidden />
          Add work
        </Button>
      </div>
    </section>
  )
}

/** What a piece of work takes, with all of its stages. */
function effort(recipe: PropertyRecipe, { materials }: PropertyOperationsState): string {
  const stages = jobStages({ recipe })
  const days = stages.reduce((sum, { laborDays }) => sum + laborDays, 0)
  const cost = stages.reduce((sum, { laborCostCopper }) => sum + laborCostCopper, 0)
  // Goes through the known materials, not the stages, so a material used in two stages is told
  // once with its sum: 5 and 7 become 12. One that no stage uses adds nothing, and neither does a
  // key that the state doesn't list.
  const needs = materials.flatMap(({ key, name }) => {
    const uses = stages.flatMap((stage) => stage.materials.filter(({ materialKey }) => materialKey === key))
    const quantity = uses.reduce((sum, use) => sum + use.quantity, 0)
    return quantity > 0 ? `${quantity} ${name}` : []
  })
  // A cost of 0 and an empty list of needs are falsy and drop out, so no stray separator remains:
  // 30 days without cost and with 12 timber give “30 days · 12 Building timber”.
  return [countOf(days, 'day'), cost > 0 && formatCopper(cost), needs.join(', ')].filter(Boolean).join(' · ')
}

/**
 * What the work leaves behind. Parts that the recipe doesn't have are dropped, and without any the
 * text is empty. A quantity of 1 goes unsaid, while 3 reads “gives 3 …”.
 */
function outcome(recipe: PropertyRecipe, { templates }: PropertyOperationsState): string {
  const { output, resultTemplateKey, resultCondition } = recipe
  // Undefined when the recipe names no result or the state has no template of that key; the
  // “builds” part is then left out.
  const built = templates.find(({ key }) => key === resultTemplateKey)
  return [
    output && `gives ${output.quantity > 1 ? `${output.quantity} ` : ''}${output.name}`,
    built && `builds ${built.name}`,
    resultCondition && `${resultCondition} condition`,
  ]
    .filter(Boolean)
    .join(' · ')
}
