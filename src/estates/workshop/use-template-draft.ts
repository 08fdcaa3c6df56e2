import { useState } from 'react'
import { mergeUnlessClashing } from '#model/base/merge-changes.ts'
import { must, parseOrRefuse } from '#model/base/refusal.ts'
import { readWrittenJson } from '#model/base/written-json.ts'
import { type PropertyTemplate, propertyTemplateSchema } from '#model/records/estates/property-template.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { useMergedDraft } from '#shell/drafts/use-merged-draft.ts'

/** What was changed here, on top of what the template became meanwhile; recipes are told apart by their keys. */
function mergedTemplate(
  base: PropertyTemplate,
  mine: PropertyTemplate,
  theirs: PropertyTemplate,
  prefer?: 'mine' | 'theirs',
): PropertyTemplate | undefined {
  const withIds = ({ recipes, ...template }: PropertyTemplate) => ({
    ...template,
    // As it is stored: what this window saved is no change from elsewhere.
    name: template.name.trim(),
    ...(recipes && { recipes: recipes.map((recipe) => ({ id: recipe.key, ...recipe })) }),
  })
  const merged = mergeUnlessClashing(withIds(base), withIds(mine), withIds(theirs), prefer)
  if (!merged?.recipes) return merged
  return { ...merged, recipes: merged.recipes.map(({ id: _, ...recipe }) => recipe) }
}

/** Text that a DM wrote in place of the fields, and the template that it was made of. */
interface Written {
  text: string
  from: PropertyTemplate
}

/** A template in work, as fields or as JSON. It follows what others change of it. */
export function useTemplateDraft(stored: PropertyTemplate | undefined, blank: () => PropertyTemplate) {
  const fields = useMergedDraft({ stored, blank, merge: mergedTemplate })
  const { draft, base } = fields
  const [written, setWritten] = useState<Written>()
  /** The last JSON that a change of a field replaced. */
  const [replaced, setReplaced] = useState<Written>()
  const begin = (template: PropertyTemplate) => {
    fields.settle(template)
    fields.setDraft(template)
    setWritten(undefined)
    setReplaced(undefined)
  }
  return {
    draft,
    /** What the command has to find in the campaign. */
    before: stored ? base : null,
    json: () => written?.text ?? JSON.stringify(draft, null, 2),
    isWritten: written !== undefined,
    isReplaced: replaced !== undefined,
    change: (changes: Partial<PropertyTemplate>) => {
      fields.setDraft((last) => ({ ...last, ...changes }))
      if (written) setReplaced(written)
      setWritten(undefined)
    },
    write: (text: string) => {
      setWritten({ text, from: written?.from ?? draft })
      setReplaced(undefined)
    },
    /** An emptied text means the fields again. */
    leaveText: () => written?.text.trim() === '' && setWritten(undefined),
    discardText: () => setWritten(undefined),
    bringTextBack: () => {
      setWritten(replaced)
      setReplaced(undefined)
    },
    begin,
    /** The template as it is to be saved. */
    read: (): PropertyTemplate => {
      if (!written?.text.trim()) return parseOrRefuse(propertyTemplateSchema, draft)
      const template = readWrittenJson(propertyTemplateSchema, written.text)
      const merged = written.from === draft ? template : mergedTemplate(written.from, template, draft)
      must(merged, 'This template changed. Reload your draft.')
      return merged
    },
    isDirty: fields.isDirty || written !== undefined,
    isStale: fields.isClashing,
    release: () => begin(draft),
    reload: async (title: string): Promise<boolean> => {
      if (!(await askConfirm({ title, tone: 'discard' }))) return false
      fields.decide('theirs')
      return true
    },
  }
}

export type TemplateDraft = ReturnType<typeof useTemplateDraft>
