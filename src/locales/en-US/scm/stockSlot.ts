/**
 * Words the choice of a location and batch. frozen begins with a space to follow available, as in
 * "Available 8 (Frozen 2)".
 */
export default {
  selectSlot: 'Select location / batch',
  selectWarehouseFirst: 'Select a warehouse first',
  noStock: 'No stock of this material in the warehouse',
  available: 'Available {qty}',
  frozen: ' (Frozen {qty})',
  unspecified: 'Unspecified',
  location: 'Location {loc}',
}
