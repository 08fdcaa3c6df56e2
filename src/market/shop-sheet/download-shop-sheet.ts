import { cutText } from '#model/base/text.ts'
import { fileNameText } from '#platform/file-names.ts'
import { saveBinaryFile } from '#platform/save-file.ts'
import { ShopSheetLayout, type ShopSheetOptions } from './shop-sheet-layout.ts'
import { ShopSheetWriter } from './shop-sheet-writer.ts'

/** Hands a shop's price list to the user as a PDF; false when the user thought better of it. */
export function downloadShopSheet(options: ShopSheetOptions): Promise<boolean> {
  return saveBinaryFile(shopSheetFileName(options.shop.name), ShopSheetWriter(ShopSheetLayout(options)))
}

export function shopSheetFileName(shopName: string): string {
  const name = fileNameText(shopName.toLowerCase(), '-').replace(/^-|-$/g, '')
  return `${cutText(name, 48) || 'shop'}.pdf`
}
