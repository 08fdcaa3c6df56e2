/** All that changes a campaign, in one piece of the program that is loaded once. */
export { newPurseTemplate, removePurse, savePurse, storeNewPurse } from '#storage/ops/account-edits.ts'
export { editCampaign } from '#storage/ops/edit-campaign.ts'
export { removeHolding, saveHolding } from '#storage/ops/holding-edits.ts'
export { runDeviceBatch, runDeviceCommand } from '#storage/ops/run-command.ts'
export { newShopTemplate, saveShop } from '#storage/ops/shop-edits.ts'
