/** All that changes a campaign, in one piece of the program that is loaded once. */
export { applyCommand } from '#model/engine/apply-command.ts'
export { commandDefinition } from '#model/engine/vocabulary.ts'
export { loadItemValuer } from '#model/rules/worth/load-item-valuer.ts'
export { newPurseTemplate, removePurse, savePurse, settleSample, storeNewPurse } from '#storage/ops/purse-edits.ts'
export {
  addCampaignCharacter,
  detachAccountProfile,
  importCharacterProfile,
  importSheet,
} from '#storage/ops/character-edits.ts'
export * as catalog from '#storage/ops/catalog.ts'
export { editCampaign } from '#storage/ops/edit-campaign.ts'
export { removeHolding, saveHolding } from '#storage/ops/holding-edits.ts'
export { decideLoan, requestLoan } from '#storage/ops/loans.ts'
export { postListing, withdrawListing } from '#storage/ops/market-edits.ts'
export { applyShopPrices, repriceAllShops, saveRealm } from '#storage/ops/price-edits.ts'
export { readDeviceGoods } from '#storage/ops/read-device-goods.ts'
export { runDeviceBatch, runDeviceCommand } from '#storage/ops/run-command.ts'
export {
  duplicateShop,
  newShopTemplate,
  type NewShopPlan,
  openShopWithStock,
  removeShop,
  saveShop,
} from '#storage/ops/shop-edits.ts'
export * as stock from '#storage/ops/stock-edits.ts'
export { applyEdit } from '#storage/rules/apply-edit.ts'
export { resetDeviceCampaign } from '#storage/ops/whole-campaign.ts'
