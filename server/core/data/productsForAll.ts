/** For houses that are older than something that every house has by now. */
export const productsForAll = (products: string[]): string =>
  products
    .map(
      product => `UPDATE quorls SET products = json_insert(products, '$[#]', '${product}')
    WHERE products NOT LIKE '%"${product}"%';`,
    )
    .join('\n')
