import { lang } from '@/i18n/lang.ts'

/** Names pasted pictures, since browsers give them all the same name, or none. */
export function pictureNames() {
  let count = 0
  return function named(file: File, isPasted: boolean): File {
    const isUnnamed = !file.name || /^blob$/i.test(file.name) || (isPasted && /^image\.\w+$/.test(file.name))
    if (!isUnnamed) return file
    count++
    // "image/svg+xml" becomes "svg".
    const ending = file.type.split('/')[1]?.toLowerCase().replace(/\W.*/, '') ?? 'png'
    const name = `${lang.t('Pasted picture', 'attachments')} ${count}.${ending}`
    return new File([file], name, { type: file.type })
  }
}
