/** What a map's picture can come from. */
export const mapFileTypes = 'image/png,image/jpeg,image/webp,video/mp4,video/webm,.uvtt,.dd2vtt,.df2vtt'
