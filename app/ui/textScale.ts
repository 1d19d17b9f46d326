const usual = 16
let scale: number | undefined

/** How much larger than usual text is, by the setting of the browser or the phone: for sizes that are reckoned here. */
export const textScale = () =>
  (scale ??= (parseFloat(getComputedStyle(document.documentElement).fontSize) || usual) / usual)
