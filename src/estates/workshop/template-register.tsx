/*
 * Lists the saved templates as buttons, each with a one-line summary built by `about`; a click
 * passes the template's key to `onOpen`.
 */
import { capitalized, countOf } from '#model/base/text.ts'
import type { PropertyTemplate } from '#model/records/estates/property-template.ts'
import { WorkEmblem } from '../work/work-emblem.tsx'

interface TemplateRegisterProps {
  templates: readonly PropertyTemplate[]
  onOpen: (key: string) => void
}

/** All saved templates, with what such a property can do. */
export function TemplateRegister({ templates, onOpen }: TemplateRegisterProps) {
  return (
    <ul className="template-register" aria-label="Saved templates">
      {templates.map((template) => (
        <li key={template.key}>
          <button type="button" onClick={() => onOpen(template.key)}>
            <WorkEmblem work={template.name} size={44} />
            <span>
              <span className="one-line block font-semibold">{template.name}</span>{' '}
              <span className="small hint one-line block">{about(template)}</span>
            </span>
          </button>
        </li>
      ))}
    </ul>
  )
}

/**
 * Joins capabilities, operating roles and the amount of work. `storage, defense, administration`
 * with a `guard` and no recipes becomes `defense, administration · guard · no work yet` before it
 * is capitalized. With two capabilities or fewer `storage` stays, so a place that is only a store
 * still has something to show.
 */
function about({ capabilities, staff = [], recipes = [] }: PropertyTemplate): string {
  // Almost all have a store: it goes without saying where there is more to tell.
  const told = capabilities.length > 2 ? capabilities.filter((each) => each !== 'storage') : capabilities
  const operators = staff.filter(({ purpose }) => purpose === 'operation').map(({ role }) => role)
  const work = recipes.length > 0 ? countOf(recipes.length, 'work') : 'no work yet'
  // Dropping empty parts avoids a doubled separator where no operating staff is named.
  return capitalized([told.join(', '), operators.join(', '), work].filter(Boolean).join(' · '))
}
