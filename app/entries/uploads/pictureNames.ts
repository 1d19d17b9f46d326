import { lang } from '@/i18n/lang.ts'

/** Names pasted pictures, since browsers give them all the same name, or none. */
export function pictureNames() {
  let count = 0
  return function named(file: File, isPasted: boolean): File {
    if (file.name && !/^blob$/i.test(file.name) && !(isPasted && /^image\.\w+$/.test(file.name))) return file
    const ending = file.type.split('/')[1]?.toLowerCase().replace(/\W.*/, '') ?? 'png'
    return new File([file], `${lang.t('Pasted picture', 'attachments')} ${++count}.${ending}`, { type: file.type })
  }
}
