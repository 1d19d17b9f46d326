/**
 * How each language addresses its readers, and its punctuation. Keep to it, since staff see the texts of all screens
 * together.
 */
export const styles: Record<string, string> = {
  bg_BG: 'Polite: second person plural. Short commands may be singular imperatives. Quotation marks: „ “',
  bs_BA: 'Polite: second person plural. Latin letters.',
  cs_CZ: 'Polite: second person plural. Quotation marks: „ “',
  da_DK: 'Familiar: du. Quotation marks: ” ”',
  de_DE: 'Polite: Sie. Quotation marks: „ “',
  'de_DE.utf8.stavora_du': 'Familiar: du, written small. Only what differs from the polite catalog.',
  'de_DE.utf8.salvora_du': 'Familiar: du, written small. Only what differs from the other familiar catalog.',
  el_GR: 'Polite: second person plural. Questions end with ";". Latin abbreviations in Latin letters.',
  es_ES: 'Polite: usted. Quotation marks: « »',
  et_EE: 'Polite: second person plural. Quotation marks: „ ”',
  fr_FR: 'Polite: vous. Quotation marks: « »',
  hr_HR: 'Polite: second person plural. Quotation marks: „ ”',
  hu_HU: 'Polite: third person. Quotation marks: „ ”',
  it_IT: 'Polite: Lei. Buttons are imperatives or nouns. Quotation marks: “ ”',
  ja_JP: 'Polite: です, ます, requests with ください. Buttons are nouns or plain verbs. "？" and "。" are full width.',
  ka_GE: 'Polite: second person plural. Endings follow Latin words and names after a hyphen.',
  lt_LT:
    'Polite: second person plural. Buttons are infinitives or nouns. Quotation marks: „ “. The last form serves 5 as well as 10: word it so that the noun does not depend on the number ("Komentarai: %count").',
  nl_NL: 'Polite: u, uw. Quotation marks: “ ”',
  nn_NO: 'Bokmål. Familiar: du. Quotation marks: « »',
  pl_PL: 'Familiar: second person singular, imperatives. Quotation marks: „ ”',
  pt_PT: 'European Portuguese. Polite: third person, without "você". Quotation marks: “ ”',
  ro_RO: 'Polite: second person plural. Letters ș and ț with a comma below. Quotation marks: „ ”',
  ru_RU: 'Polite: вы, written small. Buttons are infinitives. Quotation marks: « ». No letter ё.',
  sk_SK: 'Polite: second person plural. Buttons are infinitives. Quotation marks: „ “',
  sr_RS:
    'Latin letters, ijekavian. Commands are singular imperatives, all else speaks politely in the plural. Quotation marks: „ ”',
  sv_SE: 'Familiar: du. Quotation marks: ” ”',
  tr_TR:
    'Polite: siz. Buttons are bare verb stems. Capital i is İ. Endings hang on a word of your own, never on a placeholder. After a number the noun stays singular.',
  uk_UA: 'Polite: ви, written small. Buttons are infinitives. Quotation marks: « »',
  zh_CN: 'Simplified. Polite: 您. Full-width punctuation. Quotation marks: “ ”',
  zh_TW: 'Traditional, in the words of Taiwan. Polite: 您. Full-width punctuation. Quotation marks: 「 」',
}

export const styleOf = (id: string) => styles[id] ?? styles[id.slice(0, 5)] ?? ''
