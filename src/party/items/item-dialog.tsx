import type { Holding } from '#model/records/items/holding.ts'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { HoldingEditor } from './holding-editor.tsx'
import { IdentityCoverForm } from './identity-cover-form.tsx'
import { RechargeForm } from './recharge-form.tsx'

export type ItemFormId = 'edit' | 'cover' | 'recharge'

interface ItemDialogProps {
  form: ItemFormId
  /** The item as it is now. */
  holding: Holding
  onClose: () => void
}

const forms = { edit: HoldingEditor, cover: IdentityCoverForm, recharge: RechargeForm }

export function ItemDialog({ form, holding, onClose }: ItemDialogProps) {
  const Form = forms[form]
  return (
    <ThemedDialog open onOpenChange={onClose} title={titleOf(form, holding)}>
      <Form key={holding.id} holding={holding} onClose={onClose} />
    </ThemedDialog>
  )
}

function titleOf(form: ItemFormId, { name, unidentified }: Holding): string {
  if (form === 'edit') return name ? `Edit ${name}` : 'Edit item'
  if (form === 'recharge') return `Recharge ${name}`
  return unidentified ? `What players see: ${name}` : `Mark ${name} unidentified`
}
