import { useState } from 'react'
import { mergeByKeys } from '#model/base/merge-changes.ts'
import { must, parseOrRefuse } from '#model/base/refusal.ts'
import { readWrittenJson } from '#model/base/written-json.ts'
import { type PropertyTemplate, propertyTemplateSchema } from '#model/records/estates/property-template.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { inputsFor } from '#ui/controls/inputs-for.ts'

const mergeTemplate = mergeByKeys<PropertyTemplate>({ recipes: 'key' })
/** As it is stored: what this window saved is no change from elsewhere. */
const asStored = (template: PropertyTemplate) => ({ ...template, name: template.name.trim() })
/** What was changed here, on top of what the template became meanwhile. */
const mergedTemplate: typeof mergeTemplate = (base, mine, theirs, prefer) =>
  mergeTemplate(asStored(base), asStored(mine), asStored(theirs), prefer)

/** Text that a DM wrote in place of the fields, and the template that it was made of. */
interface Written {
  text: string
  from: PropertyTemplate
}

const nothingWritten: Partial<Written> = {}

/** A template in work, as fields or as JSON. It follows what others change of it. */
export function useTemplateDraft(stored: PropertyTemplate | undefined, blank: () => PropertyTemplate) {
  const form = `template/${stored?.key ?? 'new'}`
  const subject = 'property operation'
  const fields = useDraft({ form, subject, stored, blank, merge: mergedTemplate })
  const { draft, base } = fields
  const json = useDraft({ form: `${form}/json`, subject, stored: nothingWritten })
  const { text, from = draft } = json.draft
  /** The last JSON that a change of a field replaced. */
  const [replaced, setReplaced] = useState<Partial<Written>>()
  const begin = (template: PropertyTemplate) => {
    fields.settle(template)
    json.discard()
    setReplaced(undefined)
  }
  const change = (changes: Partial<PropertyTemplate>) => {
    fields.change(changes)
    if (text === undefined) return
    setReplaced(json.draft)
    json.discard()
  }
  return {
    ...fields,
    ...inputsFor(draft, change),
    /** What the command has to find in the campaign. */
    before: stored ? base : null,
    json: () => text ?? JSON.stringify(draft, null, 2),
    isWritten: text !== undefined,
    isReplaced: replaced !== undefined,
    change,
    write: (next: string) => {
      json.change({ text: next, from })
      setReplaced(undefined)
    },
    /** An emptied text means the fields again. */
    leaveText: () => text?.trim() === '' && json.discard(),
    discardText: json.discard,
    bringTextBack: () => {
      if (replaced) json.change(replaced)
      setReplaced(undefined)
    },
    begin,
    /** The template as it is to be saved. */
    read: (): PropertyTemplate => {
      if (!text?.trim()) return parseOrRefuse(propertyTemplateSchema, draft)
      const template = readWrittenJson(propertyTemplateSchema, text)
      const merged = from === draft ? template : mergedTemplate(from, template, draft)
      must(merged, 'This template changed. Copy your text and discard the JSON edits to see how.')
      return merged
    },
    isDirty: fields.isDirty || json.isDirty,
    isBroughtBack: fields.isBroughtBack || json.isBroughtBack,
    settle: () => begin(draft),
    discard: () => {
      fields.discard()
      json.discard()
    },
  }
}

export type TemplateDraft = ReturnType<typeof useTemplateDraft>
