/** Where the library shows a handout: the id of its element. */
export const handoutAnchorId = (id: string) => `handout-${encodeURIComponent(id)}`
