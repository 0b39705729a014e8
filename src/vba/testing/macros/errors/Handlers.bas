Attribute VB_Name = "Handlers"
Option Explicit

Private log As String

' Errors that are skipped, handled, raised again and tidied up after.
Sub Main()
    Dim tries As Integer, x As Long
    On Error Resume Next
    x = CLng("twelve")
    If Err.Number <> 0 Then
        Note "skipped " & Err.Number
        Err.Clear
    End If
    On Error GoTo 0

    On Error GoTo Retry
    tries = 0
Again:
    tries = tries + 1
    Work tries
    Note "done after " & tries
    GoTo Finish
Retry:
    Note Err.Source & ": " & Err.Description
    If tries < 3 Then Resume Again
    Resume Finish
Finish:
    Debug.Print log
End Sub

Private Sub Work(ByVal attempt As Integer)
    On Error GoTo CleanUp
    If attempt < 3 Then Err.Raise Number:=vbObjectError + 513, Description:="attempt " & attempt
    Exit Sub
CleanUp:
    Note "tidied"
    Err.Raise Err.Number, "Work", Err.Description
End Sub

Private Sub Note(text As String)
    If Len(log) > 0 Then log = log & ", "
    log = log & text
End Sub
