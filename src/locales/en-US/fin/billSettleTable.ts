/**
 * Labels the table for writing off open documents, with separate titles for receivables and
 * payables. The expected total starts in lower case to follow other text and already contains the
 * ¥ sign, so {amount} is passed without a currency sign: 120.00 reads "should be ¥120.00".
 */
export default {
  "titleAr": "Open receivables (CNY; reversals are negative)",
  "titleAp": "Open payables (CNY; reversals are negative)",
  "allocate": "Auto-allocate by Amount",
  "total": "Total Write-off",
  "shouldBe": "should be ¥{amount}",
  "billNo": "Document No.",
  "source": "Source",
  "billDate": "Document Date",
  "dueDate": "Due Date",
  "remaining": "Open",
  "settle": "Write-off",
  "noBills": "No open CNY documents",
  "selectPartner": "Please select a business partner first"
}
