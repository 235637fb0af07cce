/**
 * Words the supplier claim from entry to offset. Confirming a claim generates a red-letter payable
 * that reduces what is owed to the supplier, and cancelling deletes that payable again, which is
 * refused once it is written off or has a voucher. The questions before both steps spell this out,
 * since they reach beyond the claim itself.
 */
export default {
  add: 'New Claim',
  addTitle: 'New Supplier Claim',
  amountRequired: 'Please enter the claim amount',
  billNo: 'Payable {no}',
  cancelConfirm:
    'Cancel the claim? The red-letter payable will also be deleted (not allowed once written off or vouchered)',
  claimDateRequired: 'Please select the claim date',
  confirmConfirm:
    "Confirm the claim? A red-letter payable will be generated to offset the supplier's payables",
  confirmed: 'Confirmed; red-letter payable generated',
  deleteConfirm: 'Delete this claim?',
  editTitle: 'Edit Supplier Claim',
  keywordPh: 'Claim No., supplier',
  ncr: 'Related Nonconformance Report',
  ncrNo: 'NCR {no}',
  ncrPh: 'Optional, search NCR No. or supplier',
  reasonPh:
    'e.g. Incoming parts scrapped for out-of-tolerance dimensions; claim material cost and line-stop loss per contract',
  reasonRequired: 'Please enter the claim reason',
  statusOffset: 'Status / Payable Offset',
  supplierRequired: 'Please select the supplier',
  tip: 'After confirmation, a red-letter payable is generated to offset payables, and finance can generate a voucher: Dr Accounts Payable, Cr Non-operating Income.',
  amount: 'Claim Amount',
  claimDate: 'Claim Date',
  claimNo: 'Claim No.',
  reason: 'Claim Reason',
}
