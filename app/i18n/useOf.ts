const uses: Record<string, string> = {
  'aria-label': 'only read aloud',
  alt: 'only read aloud',
  placeholder: 'hint in a field',
  hint: 'hint below a field',
  headline: 'heading',
  title: 'heading',
  label: 'label',
  yes: 'button',
  no: 'button',
}

/** As what a text is shown, as far as the code that leads to it tells. A button has little room. */
export function useOf(before: string): string {
  const [, tag = '', attributes = ''] = /<([a-z][\w-]*)((?:[^<]|<(?![a-z/]))*)$/.exec(before.slice(-1500)) ?? []
  const [, attribute] = /([\w-]+)="[^"]*$/.exec(attributes) ?? []
  if (attribute === 'label' && tag === 'q-btn') return 'button'
  const [, property] = /\b(\w+)(?::| =) [^,;{}]*$/.exec(before.slice(-80)) ?? []
  return uses[attribute ?? property ?? ''] ?? ''
}
