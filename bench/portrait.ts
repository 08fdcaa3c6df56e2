const head = btoa('\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\x01\0\0\0\x01\0')

/** As much as the portrait of a character may take. Only how it begins is read. */
export const portrait = `data:image/png;base64,${head}${'A'.repeat(300_000)}`
