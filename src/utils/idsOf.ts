export const idsOf = <Id>(records: readonly { id: Id }[]): Id[] => records.map(({ id }) => id)
