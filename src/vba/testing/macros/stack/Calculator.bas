Attribute VB_Name = "Calculator"
Option Explicit

' Works out expressions in reverse Polish notation.
Sub Main()
    Debug.Print Evaluate("3 4 + 2 *")
    Debug.Print Evaluate("5 1 2 + 4 * + 3 -")
    Debug.Print Evaluate("1 0 /")
    Debug.Print Evaluate("1 +")
End Sub

Private Function Evaluate(ByVal text As String) As String
    Dim s As New Stack, part As Variant, b As Double
    On Error GoTo Failed
    For Each part In Split(text)
        If IsNumeric(part) Then
            s.Push CDbl(part)
        Else
            b = s.Pop
            Select Case part
                Case "+": s.Push s.Pop + b
                Case "-": s.Push s.Pop - b
                Case "*": s.Push s.Pop * b
                Case "/": s.Push s.Pop / b
            End Select
        End If
    Next part
    Evaluate = text & " = " & s.Pop
Done:
    Exit Function
Failed:
    Evaluate = text & ": " & Err.Description & " (" & Err.Number & ", " & Err.Source & ")"
    Resume Done
End Function
