Attribute VB_Name = "Csv"
Option Explicit
Option Base 1

Private Type Customer
    Name As String
    City As String * 6
    Balance As Currency
End Type

Private customers() As Customer
Private count As Long

' Takes lines of a table apart, with quotation marks and all.
Sub Main()
    Dim lines, i As Long, total As Currency
    lines = Split("Name;City;Balance" & vbCrLf & _
        """Smith; Jane"";Oslo;1250.75" & vbCrLf & _
        "Ng;Singapore;-17.5" & vbCrLf & _
        "Broken;Line;much" & vbCrLf, vbCrLf)
    For i = 1 To UBound(lines)
        If Len(lines(i)) > 0 Then ReadLine lines(i), i + 1
    Next
    For i = 1 To count
        With customers(i)
            Debug.Print .Name & "|" & .City & "|" & Format$(.Balance, "#,##0.00;(#,##0.00)")
            total = total + .Balance
        End With
    Next
    Debug.Print "Total " & total
End Sub

Private Sub ReadLine(ByVal text As String, ByVal number As Long)
    Dim fields As New Collection, field As String
    Dim i As Integer, quoted As Boolean, ch As String
    On Error GoTo Invalid
    For i = 1 To Len(text)
        ch = Mid$(text, i, 1)
        Select Case True
            Case ch = """"
                quoted = Not quoted
            Case ch = ";" And Not quoted
                fields.Add field
                field = vbNullString
            Case Else
                field = field & ch
        End Select
    Next i
    fields.Add field
    Dim one As Customer
    one.Name = fields(1)
    one.City = fields(2)
    one.Balance = CCur(fields(3))
    count = count + 1
    ReDim Preserve customers(count)
    customers(count) = one
    Exit Sub
Invalid:
    Debug.Print "Line " & number & ": " & Err.Description
End Sub
