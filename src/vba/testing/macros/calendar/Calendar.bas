Attribute VB_Name = "Calendar"
Option Explicit

Private Enum Season
    Winter = 1
    Spring
    Summer
    Autumn
End Enum

Const FirstDay As Date = #1/31/2024#
Const Heading = "Payments from " & Town
Public Const Town = "Bern"

' A table of payments, each on the last day of its month at the latest.
Public Sub Main()
    Dim due As Date, i%, line$
    Debug.Print Heading
    For i = 0 To 3
        due = DateAdd("m", i, FirstDay)
        line = Format(due, "ddd dd mmm yyyy") & ", week " & DatePart("ww", due, vbMonday, vbFirstFourDays)
        If Weekday(due, vbMonday) > 5 Then line = line & " (pay on " & Format(due + 8 - Weekday(due, vbMonday), "d mmm") & ")"
        Debug.Print line
    Next i
    Debug.Print DateDiff("d", FirstDay, due), DateDiff("m", FirstDay, due)
    Debug.Print SeasonOf(due) = Spring, Year(due) * 100 + Month(due)
    Dim hours As Double
    hours = (#5:30:00 PM# - #8:15:00 AM#) * 24
    Debug.Print Format(hours, "0.00") & " hours", #5:30:00 PM# - 0.75 / 24
End Sub

Private Function SeasonOf(ByVal day As Date) As Season
    Select Case Month(day)
        Case 12, 1, 2: SeasonOf = Winter
        Case 3 To 5: SeasonOf = Spring
        Case 6 To 8: SeasonOf = Summer
        Case Else: SeasonOf = Autumn
    End Select
End Function
