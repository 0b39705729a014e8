Attribute VB_Name = "Loans"
Option Explicit

' Pays a loan back in equal parts.
Public Sub Main()
    Const Years As Integer = 2
    Dim balance As Currency, rate As Double, payment As Currency
    Dim month As Integer, interest As Currency, paid As Currency
    balance = 10000
    rate = 0.06 / 12
    payment = Round(-Pmt(rate, Years * 12, balance), 2)
    Debug.Print "Monthly " & FormatCurrency(payment)
    Do Until balance = 0
        month = month + 1
        interest = Round(balance * rate, 2)
        If payment > balance + interest Then payment = balance + interest
        balance = balance - (payment - interest)
        paid = paid + payment
        If month Mod 12 = 0 Then Debug.Print month & ": " & Format(balance, "Standard")
    Loop
    Debug.Print "Paid " & paid & " in " & month & " months"
End Sub
