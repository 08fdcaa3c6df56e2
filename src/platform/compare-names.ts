/** Orders names as people read them: "Item 20" comes before "Item 104". */
export const compareNames = new Intl.Collator(undefined, { numeric: true }).compare
